#pragma once
#include <map>
#include <string>

#include "content/meta_data.h"
#include "frame/interfaces.h"
#include "frame/system_context.h"

namespace frame {

// Pictures that a test puts there.
struct TestBitmaps : IBitmaps {
    std::map<std::string, stage::Picture, std::less<>> pictures;

    void add(std::string_view key, int width, int height) {
        putBitmapData(key, stage::Picture::whole(std::make_shared<stage::Pixels>(width, height, 0xffff0000)));
    }
    stage::Picture getBitmapData(std::string_view key) override {
        const auto found = pictures.find(key);
        return found == pictures.end() ? stage::Picture() : found->second;
    }
    void putBitmapData(std::string_view key, const stage::Picture& picture) override { pictures[std::string(key)] = picture; }
    void flushBitmapData(std::string_view key) override { pictures.erase(pictures.find(key)); }
};

// Texts of the content.
inline void readStrings(content::MetaData& metaData, std::initializer_list<std::pair<const char*, const char*>> texts) {
    base::Value rows = base::Value::list();
    for (const auto& [uid, value] : texts) rows.push(base::Value::record({{"uid", uid}, {"value", value}}));
    const base::Value objects = base::Value::record({{"Strings", rows}});
    metaData.read({{"strings.json", base::Value::record({{"content", base::Value::record({{"objects", objects}})}})}});
}

}  // namespace frame
