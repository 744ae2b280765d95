/**
 * The address at which a window's frames find the page that takes in whatever may run scripts. Only the host answers
 * there. A frame that showed the file itself could not load itself anew. The browser gives each name a process.
 */
export const scriptedFrameAddress = (name: string): string => `http://scripted-frame-${name}.localhost/`;

export const isScriptedFrameAddress = (url: string): boolean =>
  /^http:\/\/scripted-frame-[\w-]+\.localhost\/$/.test(url);

/**
 * Fired on a frame's element in the window when the page in it has the focus without a press of the user's in it. Who
 * prevents its default has taken the focus back.
 */
export const UNASKED_FOCUS_EVENT = 'tessarin-unasked-focus';

/** Fired there when the user presses a button or a key in the frame, which its page can't feign. */
export const FRAME_USE_EVENT = 'tessarin-frame-use';

/** Lies beside the window's own page. */
export const SCRIPTED_FRAME_FILE = 'scripted_frame.html';
