#include "assets/cacheable_url_stream.h"

#include "base/encoding.h"
#include "base/log.h"
#include "base/text.h"
#include "frame/system_context.h"

namespace assets {
namespace {

// "https://host/path/file" lies in host/path/. An address that would lead elsewhere, or that no folder can hold, keeps its file
// under a digest.
std::string nameOnDisk(std::string_view address) {
    const std::size_t scheme = address.find("://");
    const std::string_view rest = scheme == std::string_view::npos ? address : address.substr(scheme + 3);
    bool plain = !rest.empty() && rest.size() < 1000;
    for (const std::string& part : base::split(rest, "/"))
        plain = plain && !part.empty() && part != "." && part != ".." && part.size() < 200;
    for (const char c : rest) plain = plain && static_cast<unsigned char>(c) > ' ';
    return "cached-assets/" + (plain ? std::string(rest) : base::hexEncode(base::sha256(rest)));
}

}  // namespace

CacheableURLStream::CacheableURLStream(frame::SystemContext& context, Request request)
    : context_(context), request_(std::move(request)), retry_(frame::Retry::make(context, request_.retries)) {}

void CacheableURLStream::forget(frame::SystemContext& context, std::string_view address) {
    context.platform->files->remove(platform::Folder::cache, nameOnDisk(address));
}

void CacheableURLStream::loadStream() {
    const auto kept = request_.keep ? context_.platform->files->read(platform::Folder::cache, nameOnDisk(request_.address)) : std::nullopt;
    if (!kept) return send();
    if (accepts(*kept)) return request_.complete();
    context_.log->warning(".loadStream: a file on the disk was damaged and is fetched anew. " + why_, "CacheableURLStream");
    forget(context_, request_.address);
    send();
}

bool CacheableURLStream::accepts(const std::string& bytes) {
    try {
        request_.read(bytes);
        return true;
    } catch (...) {
        why_ = base::exceptionText();
        return false;
    }
}

void CacheableURLStream::send() {
    retry_->asked(base::on<&CacheableURLStream::send>(this));
    inFlight_ =
        context_.platform->http->send({.address = request_.address}, base::on<&CacheableURLStream::arrived>(this), request_.progress);
}

void CacheableURLStream::arrived(const platform::HttpAnswer& answer) {
    if (answer && accepts(answer.body)) {
        retry_->answered();
        if (request_.keep) context_.platform->files->write(platform::Folder::cache, nameOnDisk(request_.address), answer.body);
        return request_.complete();
    }
    if (!answer) why_ = answer.error;
    // What isn't there won't be there a second later. Only what the game can't do without is asked for again.
    const bool missing = answer.status >= 400 && answer.status < 500;
    if ((missing && request_.retries > 0) || !retry_->failed()) request_.failed(why_);
}

}  // namespace assets
