#pragma once

namespace kitchen {

// What a guest is doing, in this order. Whoever is served leaves out the anger.
enum CustomerState {
    STATE_IDLE,             // has just sat down
    STATE_PREORDER,         // makes up his mind
    STATE_POSTORDER,        // has ordered, and waits
    STATE_ANGRY,            // still waits
    STATE_CELEBRATE,        // has got everything
    STATE_LEAVING_SUCCESS,  // goes, and pays
    STATE_LEAVING_FAILURE,  // goes hungry. Whoever serves him now still makes it good
    STATE_LEAVING,          // is gone; the seat is free once his drops are collected
};

}  // namespace kitchen
