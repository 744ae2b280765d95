/*
 * Answers what a page asks about its own window, the application menu, the clipboard, external
 * addresses and its child windows. Input arrives as unknown and is checked or narrowed here before
 * it goes on to the adapter or the desktop port. Bad input mostly ends in an error, but an image
 * that can't be used ends in false. Two ChildWindows collections take a key, a title and a payload
 * on opening, and a page later asks for its payload by page id.
 */
import type { DesktopPort } from '../../../platform/desktop_port';
import type { WindowPort } from '../../../platform/window_port';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { isRecord, recordOf } from '../../../shared/api/json_record';
import { isNonBlankText, optionalTrimmed } from '../../../shared/api/json_value';
import type { AppLocale } from '../../../shared/api/locale';
import type {
  ApplicationMenuEntry,
  FilePreviewPayload,
  PluginRendererPayload,
  RendererTarget,
} from '../../../shared/api/window_records';
import type { WindowAdapter } from '../../call/window/window_adapter';
import { bytesOf } from '../../common/byte_array';
import { ALLOWED_EXTERNAL_PROTOCOLS, WINDOW_PARTITION } from '../../common/constants/app_constants';
import { setHostLocale } from '../../common/texts/host_texts';
import { nativeTexts } from '../../common/texts/native_texts';
import { ChildWindows, type WindowContextDelegate } from './child_windows';
import type { WindowBinding } from './window_binding';

/**
 * This is 50 × 1024 × 1024 bytes, and exactly that many still pass. It bounds the encoded input,
 * not the decoded picture or the PNG made of it.
 */
const MAX_CLIPBOARD_IMAGE_BYTES = 52_428_800;

/**
 * Builds the key from what the window is about, never from its title. The payload's own rendererId
 * goes before the target's, and a projectId counts only when scopeId and teamId are both missing.
 */
function rendererKey(payload: PluginRendererPayload): string {
  const { target } = payload;
  // Missing members hold their position as null: a target with only the path "a" gives
  // [null,null,null,null,"a",null,null], which can't be confused with one whose uri is "a".
  return JSON.stringify([
    payload.rendererId ?? target.rendererId ?? null,
    target.entityType ?? null,
    target.entityId ?? null,
    target.uri ?? null,
    target.path ?? null,
    target.scopeId ?? target.teamId ?? target.projectId ?? null,
    target.spaceId ?? null,
  ]);
}

/** Serves a page's requests about its own window and the desktop around it. */
export class WindowBizService {
  /**
   * Undefined until setDelegate is called; both open methods pass on whatever stands here at the
   * time.
   */
  private delegate: WindowContextDelegate | undefined;
  private readonly filePreviews: ChildWindows<FilePreviewPayload>;
  private readonly pluginRenderers: ChildWindows<PluginRendererPayload>;

  constructor(
    private readonly windows: WindowAdapter,
    private readonly desktop: DesktopPort,
  ) {
    this.filePreviews = new ChildWindows(
      {
        route: 'file-preview',
        pushChannel: pushesBridge.onFilePreviewPayload.channel,
        size: { width: 960, height: 720 },
        partition: WINDOW_PARTITION,
      },
      windows,
    );
    this.pluginRenderers = new ChildWindows(
      {
        route: 'plugin-renderer',
        pushChannel: pushesBridge.onPluginRendererPayload.channel,
        size: { width: 1024, height: 740 },
        partition: WINDOW_PARTITION,
      },
      windows,
    );
  }

  setDelegate(delegate: WindowContextDelegate): void {
    this.delegate = delegate;
  }

  /**
   * The locale and the menu change for the whole application, the title only for the window that
   * asks.
   */
  setWindowLocale(window: WindowPort, locale: unknown): AppLocale {
    // Nothing has changed yet when this throws, and past it the type is narrowed to the two
    // locales.
    if (locale !== 'zh-CN' && locale !== 'en-US')
      throw new Error('Invalid locale parameter. Allowed: zh-CN, en-US.');
    setHostLocale(locale);
    // Child windows are titled after what they show, such as a path, and the application's title
    // would overwrite that.
    const isNamedAfterContent = this.filePreviews.has(window) || this.pluginRenderers.has(window);
    if (!isNamedAfterContent) window.setTitle(nativeTexts(locale).windowTitle);
    this.windows.buildApplicationMenu(locale);
    return locale;
  }

  getApplicationMenu(): ApplicationMenuEntry[] {
    return this.windows.describeApplicationMenu();
  }

  /** Answers false when the menu has no such entry any more. */
  useMenuItem(window: WindowPort, choice: unknown): boolean {
    const { path, label } = recordOf(choice);
    // Drops whatever isn't a number, so [0, "x", 2] becomes [0, 2]; a path that is no array
    // becomes [].
    const places = Array.isArray(path) ? path.filter((place) => typeof place === 'number') : [];
    return this.windows.useMenuItem({ path: places, label: String(label) }, window);
  }

  minimizeWindow(window: WindowPort): void {
    window.minimize();
  }

  toggleMaximizeWindow(window: WindowPort): void {
    if (window.isMaximized) window.unmaximize();
    else window.maximize();
  }

  closeWindow(window: WindowPort): void {
    window.close();
  }

  async writeClipboardText(text: unknown): Promise<void> {
    if (typeof text !== 'string') throw new Error('Invalid clipboard text parameter.');
    await this.desktop.clipboard.writeText(text);
  }

  /** Takes any format that the platform can decode; the clipboard gets PNG. */
  async writeClipboardImage(value: unknown): Promise<boolean> {
    const bytes = bytesOf(value);
    // Refused before any decoding; the page gets false and no error.
    if (!bytes || bytes.byteLength === 0 || bytes.byteLength > MAX_CLIPBOARD_IMAGE_BYTES) return false;
    try {
      const image = await this.desktop.decodeImage(bytes);
      const png = image.isEmpty ? undefined : image.toPng();
      // Catches an empty image and an empty PNG alike, so the clipboard keeps what it had.
      if (!png?.byteLength) return false;
      await this.desktop.clipboard.writePng(png);
      return true;
    } catch {
      return false;
    }
  }

  async openExternalUrl(address: unknown): Promise<void> {
    if (typeof address !== 'string') throw new Error('Invalid external URL parameter.');
    // The URL constructor would throw an error of its own; asking first lets the message name the
    // address.
    if (!URL.canParse(address)) throw new Error(`Invalid URL: '${address}'`);
    // The parser gives the protocol in lower case and with its colon, "HTTPS:" as "https:", and
    // the list is compared with exactly that.
    const { protocol, href } = new URL(address);
    if (!ALLOWED_EXTERNAL_PROTOCOLS.includes(protocol))
      throw new Error(`Disallowed external protocol '${protocol}'. Allowed: http, https, mailto.`);
    // Opens the parsed form, whose protocol was checked, and not the raw text.
    await this.desktop.openExternal(href);
  }

  async openFilePreview(input: unknown, binding: WindowBinding): Promise<true> {
    const { path: givenPath, title, projectId, spaceId, sessionId, turnId } = recordOf(input);
    if (!isNonBlankText(givenPath)) throw new Error('Invalid file preview path.');
    const path = givenPath.trim();
    // The payload keeps the path as given, while key and title use the trimmed one: " a.txt " is
    // opened under "a.txt".
    const payload: FilePreviewPayload = { ...recordOf(input), path: givenPath };
    // The same path in another session or turn gets another key.
    const key = JSON.stringify([projectId ?? null, spaceId ?? null, sessionId ?? null, turnId ?? null, path]);
    await this.filePreviews.open(key, optionalTrimmed(title) ?? path, payload, binding, this.delegate);
    return true;
  }

  async openPluginRendererWindow(input: unknown, binding: WindowBinding): Promise<true> {
    // The target must be a record too, since the title and rendererKey read its members.
    if (!isRecord(input) || !isRecord(input.target))
      throw new Error('Invalid plugin renderer window payload.');
    const target: RendererTarget = input.target;
    const payload: PluginRendererPayload = { ...input, target };
    // The first usable text wins: without either title, a target with both path and uri is named
    // after its path.
    const title =
      [payload.title, target.title, target.path, target.uri, payload.rendererId]
        .map(optionalTrimmed)
        .find(Boolean) ?? 'Plugin Renderer';
    await this.pluginRenderers.open(rendererKey(payload), title, payload, binding, this.delegate);
    return true;
  }

  getFilePreviewPayload(pageId: number): FilePreviewPayload | null {
    return this.filePreviews.takePayload(pageId);
  }

  getPluginRendererPayload(pageId: number): PluginRendererPayload | null {
    return this.pluginRenderers.takePayload(pageId);
  }
}
