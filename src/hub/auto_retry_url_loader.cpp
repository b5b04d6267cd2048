#include "hub/auto_retry_url_loader.h"

#include <stdexcept>

#include "base/masked.h"

namespace hub {
namespace {

constexpr const char* logSource = "AutoRetryURLLoader";

const char* methodOf(const platform::HttpRequest& request) {
    return request.method == platform::HttpRequest::Method::post ? "POST" : "GET";
}
std::string plain(const platform::HttpRequest& request) {
    return request.address.substr(0, request.address.find('?'));
}  // keys travel there
std::string dataOf(const platform::HttpRequest& request) {
    base::Value::Record fields;
    for (const auto& [name, value] : request.form) fields[name] = value;
    return base::masked(fields);
}

}  // namespace

void AutoRetryURLLoader::load() {
    if (canceled) throw std::logic_error("Load was previously canceled. This instance is not reusable.");
    if (completed) throw std::logic_error("Load was previously completed. This instance is not reusable.");
    if (attempt > 0) throw std::logic_error("Load is currently in progress. Only one load request may be issued per instance.");
    if (!options_.urlRequestFactory) {
        constexpr const char* missing =
            "Unable to load. An AutoRetryURLLoaderOptions.urlRequestFactory is required for the AutoRetryURLLoader.";
        log_.error(logSource, missing);
        throw std::logic_error(missing);
    }
    begin();
}

void AutoRetryURLLoader::begin() {
    if (attempt > 0) events.call(RETRYING);
    if (canceled) return;
    ++attempt;
    request_ = options_.urlRequestFactory();
    if (request_.address.empty()) {
        constexpr const char* missing = "Unable to load. The urlRequestFactory returned no request.";
        log_.error(logSource, missing);
        throw std::logic_error(missing);
    }
    bytesLoaded = bytesTotal = 0;
    loader_ =
        platform_.http->send(request_, base::on<&AutoRetryURLLoader::answered>(this), base::on<&AutoRetryURLLoader::progressed>(this));
    log_.info(logSource, "Started attempt %s of %s request to %s", attempt, methodOf(request_), plain(request_));
    log_.verbose(logSource, "Request Data: %s", dataOf(request_));
}

void AutoRetryURLLoader::progressed(const platform::HttpProgress& progress) {
    bytesLoaded = progress.loaded;
    bytesTotal = progress.total;
    events.call(PROGRESS);
}

void AutoRetryURLLoader::answered(const platform::HttpAnswer& answer) {
    if (answer.status != 0) {
        responseStatus = answer.status;
        log_.verbose(logSource, "Response Status for %s request to %s: %s. URL: %s", methodOf(request_), plain(request_), responseStatus,
                     plain(request_));
        events.call(HTTP_STATUS);
        if (canceled) return;
    }
    if (!answer) return failed(answer.failure == platform::HttpAnswer::Failure::badAddress);
    completed = true;
    data = answer.body;
    log_.info(logSource, "Load complete for %s request to %s. Status: %s. Bytes Loaded: %s", methodOf(request_), plain(request_),
              responseStatus, data.size());
    events.call(COMPLETE);
}

void AutoRetryURLLoader::failed(bool refused) {
    error = refused ? "Security Error" : "IO Error";
    if (attempt >= options_.maxAttempts) {
        completed = true;
        log_.error(logSource, "Failed to load %s request to %s. After %s attempts. Last error: %s", methodOf(request_), plain(request_),
                   attempt, error);
        events.call(refused ? SECURITY_ERROR : IO_ERROR);
        return events.call(COMPLETE);
    }
    events.call(SCHEDULING_RETRY);
    if (canceled) return;
    const std::int64_t least = options_.timeoutMSBase << attempt;
    const std::int64_t wait = options_.calculateTimeout ? options_.calculateTimeout(attempt)
                                                        : least + platform_.random->randomValue(0, static_cast<std::int32_t>(least - 1));
    log_.info(logSource, "Error during load for %s request to %s. Starting attempt %s in %s Milliseconds", methodOf(request_),
              plain(request_), attempt + 1, wait);
    pendingRetry_ = platform_.timers->after(wait, base::on<&AutoRetryURLLoader::begin>(this));
}

void AutoRetryURLLoader::cancel() {
    if (!canceled && !completed) {
        canceled = true;
        pendingRetry_.stop();
        loader_ = nullptr;
        if (attempt > 0) log_.info(logSource, "Canceled %s request to %s.", methodOf(request_), plain(request_));
    }
    events.call(COMPLETE);
}

}  // namespace hub
