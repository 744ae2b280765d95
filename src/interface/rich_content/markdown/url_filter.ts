const APP_ADDRESS =
  /^(?:file|attachment|task|exec|agent|plan|team|image|video|audio|tessarin-ref|goal):\/\//i;
const WEB_PROTOCOL = /^(?:https?|ircs?|mailto|xmpp)$/i;
/** A file's lines stand behind a colon, too: `README.md:12`. A word without a dot is hardly a file: `localhost:3000`. */
const FILE_LINES =
  /^(?:[^:]*\.[^:]*|(?:make|docker|proc|gem|rake|just|jenkins|vagrant)file|readme|license|changelog|codeowners):\d[\d:-]*$/i;
const DRIVE = /^[a-z]:[\\/]/i;
/** A server on this computer, which people and agents name as a browser's address bar takes it. */
const LOCAL_SERVER = /^(?:localhost|\d+(?:\.\d+){3}):\d+(?=$|[/?#])/i;

/** The address itself when it may stand in the page, else the empty text. */
export function isSafeMarkdownUrl(address: string): string {
  if (APP_ADDRESS.test(address)) return address;
  const [beforeColon = '', ...rest] = address.split(':');
  const isRelative =
    rest.length === 0 || /[/?#]/.test(beforeColon) || FILE_LINES.test(address) || DRIVE.test(address);
  return isRelative || WEB_PROTOCOL.test(beforeColon) ? address : '';
}

/** For links and images: also keeps the addresses that skill tags were turned into. */
export function sanitizeMarkdownUrl(address: string): string {
  if (LOCAL_SERVER.test(address)) return `http://${address}`;
  return address.startsWith('tessarin-skill://') ? address : isSafeMarkdownUrl(address);
}
