/*
 * Builds message boxes from named entries or from content texts and leads the pressed button back
 * to its callback. Both ways of showing meet in show, which wraps the callbacks into one answer by
 * button index and passes the box to present. The order of the buttons is therefore binding: the
 * closing one is 0, and the others follow in the order of their callbacks. setup should come
 * before named boxes are shown; until then just a few built-in ones have words.
 */
#include "frame/native_dialog_manager.h"

#include "base/numbers.h"
#include "frame/system_context.h"

namespace frame {
namespace {

// These must be able to say that the file with all words is missing.
const std::pair<std::string_view, platform::Dialog> withoutFile[] = {
    {"no_connection", {"No Connection", "Please make sure you have internet connection and try again.", {"Retry"}, {}}},
    {"missing_files", {"Something Is Missing", "A part of the game can't be read. Please install it again.", {"Retry"}, {}}},
    {"cant_open", {"Your Game Can't Be Opened", "The game can't read or write your progress right now. It is still there.", {"Retry"}, {}}},
    {"cant_save", {"The Disk Is Full", "Your progress can't be saved. Make some room and try again.", {"Retry"}, {}}},
};

}  // namespace

NativeDialogManager::NativeDialogManager(SystemContext& context)
    : present([&context](platform::Dialog box) { context.platform->dialogs->show(std::move(box)); }), context_(context) {}

void NativeDialogManager::setup(const base::Value& file, std::string_view language) {
    popups_ = file["popups"];
    setLanguage(language);
    if (!popups_.isRecord()) context_.log->warning(".setup expected 'popups' in json data.", this);
}

// The locale must match exactly: an entry for "en" is not found for "en_US". Without a match the
// text is empty.
std::string NativeDialogManager::text(const base::Value& entries) const {
    for (const base::Value& entry : entries.items())
        if (entry["locale"].text() == language_) return entry["text"].text();
    return {};
}

platform::Dialog NativeDialogManager::dialog(std::string_view name) const {
    const base::Value& entry = popups_[name];
    const bool hasOwn = context_.platform->device.isPhone() && entry.has("message_phone");  // where others speak of the browser
    platform::Dialog dialog{text(entry["title"]), text(entry[hasOwn ? "message_phone" : "message"]), {}, {}};
    // Added even if its text is empty, so that index 0 stays the closing button and the others
    // keep their places.
    if (entry.isRecord()) dialog.buttons.push_back(text(entry["close"]));
    // Stops at the first gap or at a label without words in this language. With "otherButton0" and
    // "otherButton2", just the first is taken, so no button moves onto the callback of another.
    for (std::int64_t i = 0; entry.has("otherButton" + base::numberToText(i)); ++i) {
        const std::string label = text(entry["otherButton" + base::numberToText(i)]);
        if (label.empty()) break;
        dialog.buttons.push_back(label);
    }
    // The title decides whether the entry is usable. Without one in this language, a known name
    // gets the whole built-in box, buttons included.
    if (!dialog.title.empty()) return dialog;
    for (const auto& [known, words] : withoutFile)
        if (name == known) return words;
    return dialog;
}

void NativeDialogManager::showNativeDialog(std::string_view name, Callback closed, std::vector<Callback> others) {
    platform::Dialog box = dialog(name);
    // None of the callbacks is called in this case, so a caller must not rely on an answer to go
    // on.
    if (box.buttons.empty())
        return context_.log->warning(".showNativeDialog popupName '" + std::string(name) + "' does not exist in json data", this);
    show(std::move(box), std::move(closed), std::move(others));
}

void NativeDialogManager::showNativeDialogCustom(std::string_view title, std::string_view message, std::string_view close, Callback closed,
                                                 const std::vector<std::string>& otherButtons, std::vector<Callback> others) {
    if (!context_.metaData) return context_.log->warning(".showNativeDialogCustom MetaData not ready", this);
    platform::Dialog box{context_.text(title), context_.text(message), {context_.text(close)}, {}};
    for (const std::string& button : otherButtons) box.buttons.push_back(context_.text(button));
    show(std::move(box), std::move(closed), std::move(others));
}

void NativeDialogManager::show(platform::Dialog box, Callback closed, std::vector<Callback> others) {
    context_.log->info(".showNativeDialog: " + box.title + ": " + box.text, this);
    box.answered = [closed = std::move(closed), others = std::move(others)](int button) {
        const auto index = static_cast<std::size_t>(button);
        // With one callback in `others`, button 1 calls it and button 2 does nothing. A negative
        // index turns into a huge one by the cast and does nothing either.
        const Callback answer = index == 0 ? closed : index <= others.size() ? others[index - 1] : Callback();
        if (answer) answer();
    };
    // Kept before the box is moved away, so that the destructor can withdraw the answer.
    shown_.push_back(box.answered);
    present(std::move(box));
}

NativeDialogManager::~NativeDialogManager() {
    for (const auto& answered : shown_) context_.platform->dialogs->withdraw(answered);
}

}  // namespace frame
