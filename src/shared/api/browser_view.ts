/**
 * The connection between the page of a tab and the place in the interface where it is drawn. Tabs have no window of
 * their own: the host sends their picture, and the interface sends back what the user does to it.
 *
 * `openInAppBrowserView` answers an address that serves once. Its body has no end; it is a row of packets: the
 * length of the rest as four bytes (big-endian), one byte that tells the kind, then the content. The picture
 * is always that of the tab that shows in the window now. The host sends a further image only after the last
 * one was answered with `drawn`.
 */
export const VIEW_PACKET = {
  /** An image file of the whole view, in the pixels of the display. */
  image: 1,
  /** The JSON text of a `BrowserViewNotice`. */
  notice: 2,
} as const;

/** The display on which the interface shows the tab. Sizes are in the pixels of the interface. */
export interface BrowserViewDisplay {
  width: number;
  height: number;
  pixelRatio: number;
}

/** A place in the tab's page, in its own pixels; the view's top left corner is 0, 0. */
export interface BrowserViewArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A control whose list or calendar the page can't draw itself, because it would have a window of its own. */
export interface BrowserViewPicker {
  id: number;
  area: BrowserViewArea;
  /** `select`, or the type of an input: `color`, `date`, `datetime-local`, `month`, `time` or `week`. */
  type: string;
  value: string;
  /** The input's limits and step, as its attributes. */
  attributes: Record<string, string>;
  /** Of a select. The value of each is its index. */
  options: { label: string; group: string; isDisabled: boolean }[];
}

/** Suggestions of a text field while the user writes into it. The page works the list by its keys. */
export interface BrowserViewSuggestions {
  id: number;
  area: BrowserViewArea;
  options: { value: string; label: string }[];
  /** -1 while none is chosen. */
  highlight: number;
}

export interface BrowserViewDialog {
  /** An answer names it: another question may have taken its place meanwhile. */
  id: number;
  /**
   * The last three are not the page's own: whether to leave it with unsaved input, whether it may save files, and whether to
   * send its form again.
   */
  type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' | 'download' | 'resend';
  /** The tab's site, so that no page can pass for the application or for another one. */
  site: string;
  /** For a download the file's name. */
  message: string;
  defaultText: string;
}

/** What has become of a file that the user wanted. */
export type DownloadNotice =
  /** It takes a while. */
  | { kind: 'saving'; name: string }
  /** It lies there now. The name is the one of the notice before, if there was any. */
  | { kind: 'saved'; path: string; name?: string }
  /** It has not come whole. */
  | { kind: 'unsaved'; name: string };

export type BrowserViewNotice =
  /** Another page is shown from now on, and its first image is yet to come. */
  | { kind: 'changed' }
  /** The shape of the pointer, as in a style sheet. */
  | { kind: 'cursor'; cursor: string }
  /** The tooltip of the element under the pointer; empty for none. */
  | { kind: 'tip'; text: string }
  /** The place of the text cursor, where an input method puts its list. */
  | { kind: 'caret'; area: BrowserViewArea }
  | { kind: 'picker'; picker: BrowserViewPicker }
  | { kind: 'suggestions'; suggestions: BrowserViewSuggestions | null }
  | DownloadNotice
  /** The page wants files, and the system has no dialog to choose them. */
  | { kind: 'unchosen'; reason: string }
  /** A page waits for an answer; nothing once it no longer does. */
  | { kind: 'dialog'; dialog: BrowserViewDialog | null };

interface BrowserViewPointerInput {
  kind: 'pointer';
  action: 'move' | 'down' | 'up';
  x: number;
  y: number;
  /** As in a pointer event: 0 is the main button, -1 none. */
  button: number;
  buttons: number;
  clickCount: number;
  modifiers: number;
}

export interface BrowserViewKeyInput {
  kind: 'key';
  action: 'down' | 'up';
  /** As in a keyboard event. */
  key: string;
  code: string;
  keyCode: number;
  /** What an input method has written for it, in place of its own sign. */
  text?: string;
  location: number;
  isRepeat: boolean;
  modifiers: number;
}

/** `modifiers` is the sum of 1 for Alt, 2 for Control, 4 for Meta and 8 for Shift. */
export type BrowserViewInput =
  | BrowserViewPointerInput
  | BrowserViewKeyInput
  | { kind: 'wheel'; x: number; y: number; deltaX: number; deltaY: number; modifiers: number }
  /** The text that an input method has composed so far, and its selection in it. */
  | { kind: 'composition'; text: string; start: number; end: number }
  /** A finished text without keys of its own. */
  | { kind: 'text'; text: string }
  /** Of a picker or of suggestions. */
  | { kind: 'picked'; id: number; value: string }
  | { kind: 'answered'; id: number; isAccepted: boolean; text: string }
  /** The last image is on the screen. */
  | { kind: 'drawn' };
