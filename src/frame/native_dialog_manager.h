#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/object.h"
#include "base/value.h"
#include "platform/dialog.h"

namespace frame {

class SystemContext;

// The boxes that look like the system's own and need no art. Their words come from "native_dialog.json", in the language of the
// session; those that tell of a missing connection or file are there without it.
class NativeDialogManager : public base::Object {
public:
    using Callback = base::Callback<void()>;

    explicit NativeDialogManager(SystemContext& context);
    ~NativeDialogManager() override;  // nobody waits for their answers any more

    void setup(const base::Value& file, std::string_view language);
    void setLanguage(std::string_view language) { language_ = language; }

    // `others` belong to the buttons after the first one.
    void showNativeDialog(std::string_view name, Callback closed = {}, std::vector<Callback> others = {});
    // One with texts of the content, by their keys. There is none before the content is there.
    void showNativeDialogCustom(std::string_view title, std::string_view message, std::string_view close, Callback closed = {},
                                const std::vector<std::string>& otherButtons = {}, std::vector<Callback> others = {});

    std::function<void(platform::Dialog)> present;  // where they show; phones have boxes of their own

    platform::Dialog dialog(std::string_view name) const;  // with its words; without buttons when there is none of this name

private:
    std::string text(const base::Value& entries) const;
    void show(platform::Dialog box, Callback closed, std::vector<Callback> others);

    SystemContext& context_;
    base::Value popups_;
    std::string language_;
    std::vector<base::Callback<void(int)>> shown_;
};

}  // namespace frame
