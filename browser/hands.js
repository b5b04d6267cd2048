// Keyboard, clipboard, full screen and fingers: what a browser allows only within an event of the page, or does itself unless it is told
// not to.
const Hands = (() => {
  const {call} = Page, {finger} = Page.facts;

  // Typing goes to a field of the page, which stands for the game's: phones have a keyboard only for such, and it takes all languages,
  // copies and pastes.
  const typing = document.getElementById('typing');
  let composing = false;
  function followField() {
    const text = call('typedText');
    if (!text) return typing.blur();
    const field = UTF8ToString(text);
    if (!composing && typing.value !== field) typing.value = field;
    if (document.activeElement !== typing) typing.focus({preventScroll: true});
  }
  typing.addEventListener('compositionstart', () => composing = true);
  typing.addEventListener('compositionend', () => composing = false);
  const tellGame = () => Module.ccall('typeText', null, ['string'], [typing.value]);
  typing.addEventListener('input', () => {
    tellGame();
    const text = UTF8ToString(call('typedText'));
    if (typing.value !== text) typing.value = text;  // it takes only so much, or another field has the rest
  });
  // The game finds what it needs in a text, whatever stands in its field.
  typing.addEventListener('paste', event => {
    event.preventDefault();
    if (typing.selectionStart < typing.selectionEnd) {  // it goes
      typing.setRangeText('');
      tellGame();
    }
    Module.ccall('pasteText', null, ['string'], [event.clipboardData.getData('text')]);
    followField();
  });
  typing.addEventListener('beforeinput', event => {
    if (event.inputType !== 'deleteContentBackward' || typing.value) return;
    event.preventDefault();
    call('deleteBefore');
    followField();
  });
  typing.addEventListener('blur', () => {
    if (document.activeElement !== typing) call('endTyping');  // else the whole window has lost the focus
  });
  for (const type of ['keydown', 'keypress', 'keyup'])
    typing.addEventListener(type, event => {
      const forGame = ['Enter', 'Escape', 'Tab', 'ArrowUp', 'ArrowDown'].includes(event.key) && !event.isComposing && type !== 'keypress';
      if (!forGame) event.stopPropagation();
      else if (event.key === 'Tab') event.preventDefault();  // the page has no other field
      else if (finger && event.key === 'Enter') typing.blur();
    });
  // The browser's own keys stay the browser's: reload, zoom, full screen.
  for (const type of ['keydown', 'keyup'])
    addEventListener(type, event => {
      if (event.ctrlKey || event.metaKey || /^F\d/.test(event.key)) event.stopPropagation();
    }, true);

  const root = document.documentElement;
  const enter = root.requestFullscreen || root.webkitRequestFullscreen, leave = document.exitFullscreen || document.webkitExitFullscreen;
  let wish = null, change = null;  // until the browser has made up its mind
  const canFillScreen = () => Boolean(enter && (document.fullscreenEnabled || document.webkitFullscreenEnabled));
  const fillsScreen = () => wish ?? Boolean(document.fullscreenElement || document.webkitFullscreenElement);
  const fillScreen = fill => change = tryToFill(fill);
  async function tryToFill(fill) {
    wish = fill;
    try {
      await (fill ? enter.call(root, {navigationUI: 'hide'}) : leave.call(document));
      if (fill && finger) await screen.orientation?.lock?.('landscape');
    } catch (error) {
      console.warn(`Full screen: ${error}`);
    }
    wish = null;
  }
  // On a phone the browser's bars take a fifth of the picture. Who doesn't want to fill the screen is asked no more.
  const isPhone = finger && Math.min(screen.width, screen.height) < 600 && screen.orientation?.lock;
  const fillPhone = () => canFillScreen() && !fillsScreen() && !matchMedia('(display-mode: fullscreen)').matches && fillScreen(true);
  if (isPhone) addEventListener('touchend', fillPhone, {once: true});

  // Boxes that a site opens around the game lie below a full screen. Some may lie above one, but not if it comes after them.
  async function makeWay(mayLieAbove) {
    if (mayLieAbove && wish === null) return;
    await change;  // the tap that opens the box may be the one that fills the screen
    if (!fillsScreen()) return;
    fillScreen(false);
    // The next tap in the game brings it back, before the game hears of that tap and opens another box.
    addEventListener(finger ? 'touchend' : 'mouseup', () => fillScreen(true), {once: true, capture: true});
  }

  // The back key does in the game what it does in the one for phones. Twice in a row it leaves the page in any case.
  function keepBackKey() {
    let last = 0;
    history.pushState(history.state, '');
    addEventListener('popstate', ({timeStamp}) => {
      if (!Page.runs() || timeStamp - last < 500) return history.back();
      last = timeStamp;
      history.pushState(history.state, '');
      call('pressBack');
    });
  }
  if (finger && parent === window) addEventListener('touchend', keepBackKey, {once: true});

  // A box of a site takes the focus, and no finger would bring it back: the game would rest for ever.
  for (const type of ['mousedown', 'touchstart']) addEventListener(type, () => document.hasFocus() || focus(), true);
  // The game takes what has been done at once, within the event.
  for (const type of ['mouseup', 'touchend'])
    addEventListener(type, () => {
      call('takeInput');
      followField();
    });
  // A finger that the phone takes for itself, to go home or to answer a call, has pressed nothing. The program would take it for lifted.
  addEventListener('touchcancel', () => call('letGo'), true);
  // No menu, no zoom, no scrolling.
  for (const type of ['contextmenu', 'gesturestart', 'touchmove'])
    document.addEventListener(type, event => event.target !== typing && event.preventDefault(), {passive: false});

  return {
    followField, canFillScreen, fillsScreen, fillScreen, makeWay,
    copy(text) {
      if (navigator.clipboard) return navigator.clipboard.writeText(text).catch(error => console.warn(`Copying: ${error}`));
      typing.value = text;  // a page without https
      typing.select();
      document.execCommand('copy');
    },
  };
})();
