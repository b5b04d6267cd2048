#pragma once
#include "content/patch_manager.h"
#include "reel/anim_list.h"

namespace content {

// The step of scene scripts that loads patch files. With `block` the steps after it find the content ready.
class CorvaneMetadata : public reel::AnimBase {
public:
    static std::shared_ptr<CorvaneMetadata> make(reel::AnimList& alist, PatchManager& patches, PatchManager::Files files,
                                                 const reel::StepOptions& options = {}) {
        return alist.add(std::shared_ptr<CorvaneMetadata>(new CorvaneMetadata(patches, std::move(files))), options);
    }

private:
    CorvaneMetadata(PatchManager& patches, PatchManager::Files files) : patches_(patches), files_(std::move(files)) {}
    void start() override { patches_.loadPatchList(files_, base::on<&CorvaneMetadata::ready>(this)); }
    bool step() override { return ready_; }
    void ready() { ready_ = true; }

    PatchManager& patches_;
    const PatchManager::Files files_;
    bool ready_ = false;
};

}  // namespace content
