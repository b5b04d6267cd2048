#include "assets/cacheable_url_stream.h"

#include "assets/file_system_util.h"
#include "base/log.h"
#include "frame/system_context.h"

namespace assets {

CacheableURLStream::CacheableURLStream(frame::SystemContext& context, Request request)
    : context_(context),
      request_(std::move(request)),
      file_(FileSystemUtil::getCachedFileURL(request_.address, FileSystemUtil::CACHE_DIR_ASSETS)),
      retry_(frame::Retry::make(context, request_.retries, request_.pauses)) {}

void CacheableURLStream::loadStream() {
    const auto kept = request_.keep ? context_.platform->files->read(platform::Folder::cache, file_) : std::nullopt;
    if (!kept) return send();
    context_.log->info(".tryLocalContent: found cached file for " + file_, "CacheableURLStream");
    if (accepts(*kept)) return request_.complete();
    context_.log->error(".tryLocalContent: Can't cache " + request_.address + " because " + why_, "CacheableURLStream");
    context_.platform->files->remove(platform::Folder::cache, file_);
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
        if (request_.keep) context_.platform->files->write(platform::Folder::cache, file_, answer.body);
        return request_.complete();
    }
    if (!answer) why_ = answer.error;
    // What isn't there won't be there a second later. Only what the game can't do without is asked for again.
    const bool missing = answer.status >= 400 && answer.status < 500;
    const std::int64_t pause = retry_->pause();
    if ((!missing || request_.retries == 0) && retry_->failed()) return request_.triesAgain(why_, pause);
    retry_->answered();  // nobody waits for it any more
    request_.failed(why_);
}

}  // namespace assets
