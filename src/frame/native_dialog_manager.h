#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/value.h"
#include "frame/ilog.h"
#include "platform/dialog.h"

namespace frame {

// The boxes that need neither art nor content. Their words come from "native_dialog.json", in the language of the session; those
// that tell of a missing connection or file are there without it.
class NativeDialogManager : public base::Object {
public:
    NativeDialogManager(platform::Dialogs& dialogs, ILog& log) : dialogs_(dialogs), log_(log) {}
    ~NativeDialogManager() override;  // nobody waits for their answers any more

    void setup(const base::Value& file, std::string_view language);

    // `others` belong to the buttons after the first one.
    void showNativeDialog(std::string_view name, base::Callback<void()> closed = {}, std::vector<base::Callback<void()>> others = {});
    platform::Dialog dialog(std::string_view name) const;  // with its words; without buttons when there is none of this name

private:
    std::string text(const base::Value& entries) const;

    platform::Dialogs& dialogs_;
    ILog& log_;
    base::Value popups_;
    std::string language_;
    std::vector<base::Callback<void(int)>> shown_;
};

}  // namespace frame
