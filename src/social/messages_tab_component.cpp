/*
 * Shows the waiting requests as a scrolling list and passes taps on to a
 * `MessageCenterRequestsController`, made anew in `initEveryTime`. `showRows` draws from the
 * controller's requests and keeps each clip beside its request in `rows_`, which is how
 * `selectItemObj` finds out what a tapped button belongs to. `deleting_` switches the whole list
 * between accept buttons and bins. `removeConnections` drops the rows and tells the controller
 * that the list has closed.
 */
#include "social/messages_tab_component.h"

#include <algorithm>

#include "assets/ui_factory.h"
#include "content/rows/social_rows.h"
#include "reel/anim_control.h"
#include "reel/path.h"
#include "social/portrait.h"

namespace social {
namespace {

using clips::FindChild::byName;

constexpr const char *accept = "s_msg_accept_and_send", *drop = "btn_message_delete";

struct Kind {
    SOMARequestType type;
    const char *clip, *header;
    const char* icon;  // a gift shows itself
};
// `makeTop` pairs its counts with these by position, so a change of order here must be made there,
// too.
constexpr Kind kinds[] = {{SOMARequestType::GIFT, "component_social_message_gift", "s_msgs_gifts", nullptr},
                          {SOMARequestType::MATERIALS, "component_social_message_request", "s_msgs_gift_requests", nullptr},
                          {SOMARequestType::STAFFING, "component_social_message_staffing", "s_msgs_staffing_requests", "img_truck_icon"}};

// The type must be one of `kinds`: the search result is used without a check.
const Kind& kindOf(const SOMARequest& request) { return *std::ranges::find(kinds, request.type, &Kind::type); }

}  // namespace

void MessagesTabComponent::initEveryTime() {
    place("component_social_msg_center_messages", -13, 0);
    if (!content_) return;
    buttons_ = {{"s_msg_done", [this] { deleteMode(false); }}};
    connectButtons();
    buttons_.push_back({"s_msg_empty_button", [this] { center_.goToTab(PopupMessageCenter::GIFTS); }});  // of a clip that comes later
    byName("social_messages_delete_overlay", content_.get())->visible = false;
    requests_ = std::make_shared<MessageCenterRequestsController>(context_);
    // The first load and each later change end in the same redraw.
    requests_->initialize(base::on<&MessagesTabComponent::showMessages>(this), base::on<&MessagesTabComponent::showMessages>(this));
}

void MessagesTabComponent::removeConnections() {
    list_.clear();
    rows_.clear();
    if (const auto empty = std::exchange(empty_, nullptr)) empty->removeFromParent();
    deleting_ = false;
    // The controller may outlive the tab to finish an accept. `listClosed` keeps it from showing a
    // spinner meanwhile.
    if (const auto requests = std::exchange(requests_, nullptr)) requests->listClosed();
    MessageCenterTab::removeConnections();
}

// Again after each answer. Whoever reads further down stays there.
void MessagesTabComponent::showRows(bool slide) {
    if (!content_) return;
    // Read before the list is filled anew, and put back after that.
    const double position = list_.container() ? list_.container()->scrollPosOnAxis() : 0;
    std::vector<Row> before;
    std::swap(before, rows_);
    screens::ScrollList::Rows shown;
    const SOMARequests requests = requests_->validRequests();
    // With nothing left to delete, the mode ends by itself.
    deleting_ = deleting_ && !requests.empty();
    if (!requests.empty()) shown.push_back(makeTop());
    for (const auto& request : requests) {
        // Found by the pointer to the request. A row whose request is still there keeps its clip,
        // so its texts and portrait aren't set up again; the others that were in `before` are let
        // go.
        const auto known = std::ranges::find(before, request, &Row::request);
        rows_.push_back({known != before.end() ? known->clip : makeRow(request), request});
        arrange(rows_.back(), slide);
        shown.push_back(rows_.back().clip);
    }
    if (!requests.empty() && !deleting_) shown.push_back(makeBottom());
    stage::DisplayObject& overlay = *byName("social_messages_delete_overlay", content_.get());
    // In delete mode, the overlay covers the lower end. Padding of its height lets the last row
    // scroll clear of it.
    const double bottom = deleting_ ? overlay.height() : 10;
    list_.show(context_, byName("social_messages_mask", content_.get()), shown, {.padding = {.left = 30, .top = 5, .bottom = bottom}});
    overlay.visible = deleting_;
    // Added again after the list, so that it lies on top.
    content_->addChild(overlay.shared());
    // The list may have become shorter: a position of 900 with a range of 600 gives 600.
    if (list_.container()) list_.container()->setScrollPosOnAxis(std::min(position, list_.container()->scrollRange()));
    showEmpty(requests.empty());
    center_.showCount(requests.size());
}

std::shared_ptr<stage::Clip> MessagesTabComponent::makeTop() const {
    const auto top = context_.uiFactory->getNewMovieClip("component_social_messages_top");
    context_.viewMaster->convertTextFields(top.get());
    byName("s_msg_accept_and_send_all", top.get())->visible = false;
    const std::size_t counts[] = {requests_->giftCount(), requests_->giftRequestCount(), requests_->staffingRequestCount()};
    for (std::size_t i = 0; i < std::size(kinds); ++i)
        if (const auto count = static_cast<double>(counts[i]); count > 0)
            setTextField(kinds[i].header, context_.localization->amountOf(kinds[i].header, count), top.get());
    return top;
}

std::shared_ptr<stage::Clip> MessagesTabComponent::makeBottom() {
    const auto bottom = context_.uiFactory->getNewMovieClip("component_social_messages_bottom");
    context_.viewMaster->convertTextFields(bottom.get());
    byName("s_msg_more_messages", bottom.get())->visible = false;
    connectButton(*byName<stage::Clip>("s_msg_delete", bottom.get()), {.passEvent = true});
    return bottom;
}

std::shared_ptr<stage::Clip> MessagesTabComponent::makeRow(const std::shared_ptr<SOMARequest>& request) {
    const Kind& kind = kindOf(*request);
    const auto row = context_.uiFactory->getNewMovieClip(kind.clip);
    context_.viewMaster->convertTextFields(row.get());
    row->name = "item" + request->requestID;
    auto* const words = byName<stage::Container>("message_row_content", row.get());
    const std::string name = getPreferredName(*request->sender);
    setTextField("s_msg_player_name", name.empty() ? "s_friend" : name, words);
    setTextField("s_msg_content", textOf(*request), words);
    constexpr double lower = 12;
    // The text must be set by now, as its line count decides: above a single line, the name moves
    // down by 12.
    if (byName<stage::TextField>("s_msg_content", words)->lineCount() < 2) byName("s_msg_player_name", words)->y += lower;
    setIcon("message_icon", kind.icon ? kind.icon : "img_gift_" + request->requestTypeSpecificID, words);
    showPortrait(context_, *request->sender, fetchImgCont(byName<stage::Container>("fb_portrait", words)));
    // Both buttons are connected, though `arrange` shows one at a time. So a clip can be used
    // again when the mode changes.
    for (const char* const button : {accept, drop}) connectButton(*byName<stage::Clip>(button, row.get()), {.passEvent = true});
    return row;
}

std::string MessagesTabComponent::textOf(const SOMARequest& request) const {
    if (request.type == SOMARequestType::STAFFING) return request.message.empty() ? "s_msg_staffing_msg" : request.message;
    const auto* const gift = context_.metaData->find<content::GiftsVO>("gift_" + request.requestTypeSpecificID);
    const char* const words = request.type == SOMARequestType::GIFT ? "s_msg_gift_send_msg" : "s_msg_gift_request_msg";
    // A gift that the content doesn't know gives an empty text.
    return gift ? base::replaceFirst(context_.systemContext.text(words), "{*giftName*}", context_.systemContext.text(gift->title)) : "";
}

void MessagesTabComponent::selectItemObj(stage::DisplayObject& button) {
    if (button.name == "s_msg_delete") return deleteMode(true);
    // The buttons have the same names in each row, so the row is found by which clip contains the
    // button.
    const auto row = std::ranges::find_if(rows_, [&](const Row& one) { return one.clip->contains(button); });
    if (row == rows_.end() || !button.visible) return;
    // A copy of the pointer: answering can redraw the list at once, which replaces `rows_` and
    // what `row` points to.
    const std::shared_ptr<SOMARequest> request = row->request;
    button.name == accept ? requests_->onAcceptRequest(request) : requests_->onDeleteRequest(request);
}

void MessagesTabComponent::showEmpty(bool show) {
    if (!show) {
        if (empty_) empty_->removeFromParent();
        return;
    }
    // Made once and then only taken off and put back, until `removeConnections` drops it.
    if (!empty_) {
        empty_ = context_.uiFactory->getNewMovieClip("component_social_messages_empty");
        context_.viewMaster->convertTextFields(empty_.get());
        connectButton(*byName<stage::Clip>("s_msg_empty_button", empty_.get()));
        // Centred: a width of 400 in 600 gives 100.
        empty_->x = (content_->width() - empty_->width()) / 2;
        empty_->y = content_->y;
    }
    content_->addChild(empty_);
}

// Accept buttons make room for bins, and back.
void MessagesTabComponent::deleteMode(bool on) {
    // Without a change there is no redraw, and no slide that leads nowhere.
    if (on == deleting_) return;
    deleting_ = on;
    showRows(true);
}

void MessagesTabComponent::arrange(const Row& row, bool slide) const {
    constexpr double besideButton = 35, besideBin = 200;
    constexpr std::int64_t toSlide = 500;
    byName(accept, row.clip.get())->visible = !deleting_;
    byName(drop, row.clip.get())->visible = deleting_;
    stage::DisplayObject& words = *byName("message_row_content", row.clip.get());
    // The words start further right in delete mode, at 200 instead of 35, to leave room for the
    // bin.
    const double x = deleting_ ? besideBin : besideButton;
    // Only the x changes in the slide; y is handed over as it stands. Without a slide, the words
    // are put in place at once.
    if (slide)
        reel::Path::make(*context_.animControl->attachAnimList(this, &words), {x, words.y}, {.dur = toSlide});
    else
        words.x = x;
}

}  // namespace social
