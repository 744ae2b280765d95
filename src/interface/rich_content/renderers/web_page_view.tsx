/*
 * Renders a web address or a project file beneath an address bar, and tells its holder the title
 * to show. `shown` decides the address: a parsable web address goes to `WebPage`, which drives a
 * tab of the window's shared browser, and other places go to `LocalPage`, which reads the file
 * into a frame. The browser's list of tabs flows back into the buttons, the bar's text and the
 * title. Raising `reads` makes a repeated address a new wish and mounts a local page afresh.
 */
import { useStore } from '@nanostores/react';
import { ArrowLeft, ArrowRight, ExternalLink, Globe, RotateCw } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { RendererTarget } from '../../../shared/api/window_records';
import { BrowserView } from '../../browser/browser_view';
import { inappBrowser } from '../../browser/in_app_browser';
import { openExternal } from '../../data/clipboard_operations';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { IconButton } from '../../design/icon_button';
import { Input } from '../../design/input';
import { formatErrorMessage, toastError } from '../../design/notify';
import { activeRoute } from '../../navigation/active_route';
import { usePageTurn } from '../../resources/page_turns';
import { ScriptedFrame } from '../../resources/scripted_frame';
import { isWebAddress, readPageAddress, readTypedPageAddress } from '../../stores/page_address';
import { appLocale } from '../../texts/active_locale';
import { useInLocale } from '../../texts/bilingual_text';
import { PausedPage } from './paused_page';
import { pluginTabs } from './plugin_tabs';
import { readRendererResource } from './renderer_client';
import type { RendererView } from './renderer_protocol';
import { titleOfAddress, titleOfTarget } from './tab_title';
import { createWebTab, type WebTab } from './web_tab';

/** The first address in the address bar: a web address before a file. */
function addressOf({ uri = '', path = '' }: RendererTarget): string {
  const places = [uri, path].map(readPageAddress);
  // Without a web address the path goes before the uri, though it stands second in the list; a
  // place that reads as empty gives way to the other.
  return places.find(isWebAddress) ?? (places[1] || places[0] || '');
}

const openInBrowser = (address: string) => openExternal(address).catch(toastError);

type LoadedPage = { html: string } | { error: string };

interface LocalPageProps {
  target: RendererTarget;
  /** A file of the same project in place of the target's own. */
  path?: string;
  title: string;
  isShown: boolean;
}

/** A page from the project's files. Its scripts run, but without an origin and without a way to the application. */
function LocalPage({ target, path, title, isShown }: LocalPageProps) {
  const inLocale = useInLocale();
  const [page, setPage] = useState<LoadedPage | null>(null);
  // Whoever opens it again brings another target: the file may have changed.
  useEffect(() => {
    // Reads may overlap when the path or target changes. The cleanup turns this off, so a slow
    // answer for the earlier file cannot cover the later one.
    let isCurrent = true;
    const show = (loaded: LoadedPage) => {
      if (isCurrent) setPage(loaded);
    };
    readRendererResource(target, { path }).then(
      ({ text = '' }) => show({ html: text }),
      (error) => show({ error: formatErrorMessage(error) }),
    );
    return () => {
      isCurrent = false;
    };
  }, [path, target]);

  // The read above starts whether or not the page has its turn. Without a turn, a hidden page
  // draws nothing and a shown one offers the button that takes it.
  const turn = usePageTurn('open', isShown, true);
  if (!turn.mayShow) return isShown && <PausedPage onShow={turn.takeTurn} />;
  // Seen during the first read of a mount. A new target alone does not set `page` back to null, so
  // the earlier page stays up until the next read settles.
  if (!page) {
    return (
      <p className="plugin-renderer-note" role="status">
        {inLocale({ zh: '正在加载本地页面…', en: 'Loading the page…' })}
      </p>
    );
  }
  if ('error' in page) {
    return (
      <p className="plugin-renderer-note" role="alert" data-testid="plugin-renderer-local-html-error">
        {page.error}
      </p>
    );
  }
  return (
    <ScriptedFrame
      title={title}
      data-testid="plugin-renderer-local-html-iframe"
      data-loaded
      isAlone
      html={page.html}
    />
  );
}

/** Where the window has no browser of its own, pages open where the user reads others. */
function WebPageNotice({ address, reason }: { address: string; reason?: string }) {
  const inLocale = useInLocale();
  // `new URL` throws on what it cannot parse; `isWeb` in `WebPageView` has checked the address
  // before this is mounted.
  return (
    <EmptyState
      testid="plugin-renderer-web-notice"
      icon={Globe}
      heading={new URL(address).hostname}
      hint={
        reason || inLocale({ zh: '此网页无法在窗口内显示。', en: 'This page cannot be shown in the window.' })
      }
    >
      <Button size="sm" onClick={() => openInBrowser(address)}>
        <ExternalLink aria-hidden />
        {inLocale({ zh: '在系统浏览器中打开', en: 'Open in the browser' })}
      </Button>
    </EmptyState>
  );
}

interface WebPageProps {
  tab: WebTab;
  address: string;
  /** Another one each time that the user wants the address. */
  wish: unknown;
  target: RendererTarget;
  isShown: boolean;
  /** The page is there, or the one before it stays. */
  onSettled(): void;
}

function WebPage({ tab, address, wish, target, isShown, onSettled }: WebPageProps) {
  const inLocale = useInLocale();
  const state = useStore(tab.state);
  // There the browser itself shows its tabs.
  const isBrowserOpen = useStore(activeRoute.currentId) === 'browser';
  const isDrawn = isShown && !isBrowserOpen;
  // `show` makes this tab the keeper, which the web tab checks before it makes a newly opened page
  // visible. What it returns is the cleanup, so hiding the view, going to the browser's screen or
  // unmounting lets go of the browser.
  useEffect(() => (isDrawn ? tab.show() : undefined), [tab, isDrawn]);
  // Coming back into sight runs this with the same target and wish, which activates the tab
  // without leading it anywhere. `onSettled` has to keep its identity, or renders of the parent
  // would bring the page up again.
  useEffect(() => {
    if (isDrawn) tab.bringUp(address, target, wish).catch(toastError).finally(onSettled);
  }, [tab, address, target, wish, isDrawn, onSettled]);
  if (state.status === 'refused') return <WebPageNotice address={address} reason={state.reason} />;
  if (isDrawn && state.status === 'open') return <BrowserView className="flex-1" />;
  return (
    <p className="plugin-renderer-note" role="status">
      {isBrowserOpen
        ? inLocale({ zh: '网页正在浏览器界面中显示', en: 'The browser beside shows this page' })
        : inLocale({ zh: '正在打开网页…', en: 'Opening the page…' })}
    </p>
  );
}

/** The address bar's text: where the page is, unless the user is writing. */
function useTypedAddress(pageAddress: string) {
  const [field, setField] = useState({ pageAddress, text: pageAddress, isEdited: false });
  // Set during render, so that the old address is not painted first; the condition fails on the
  // next pass, which ends the loop. With `exa` half typed, a page moving from `a` to `b` updates
  // `pageAddress` and leaves `exa` in the field.
  if (field.pageAddress !== pageAddress) {
    setField({ ...field, pageAddress, text: field.isEdited ? field.text : pageAddress });
  }
  // Called from a promise after its render has passed, hence the updater that reads the latest
  // field. The empty list keeps the function the same for the effect in `WebPage`.
  const showPage = useCallback(
    () => setField((last) => (last.isEdited ? last : { ...last, text: last.pageAddress })),
    [],
  );
  return {
    text: field.text,
    write: (text: string) => setField({ ...field, text, isEdited: true }),
    // Leaving the field keeps what was typed; the next change of the page's address, or
    // `showPage`, may then replace it.
    finish: () => setField({ ...field, isEdited: false }),
    showPage,
  };
}

interface WebPageViewProps extends RendererView {
  title: string;
  isShown: boolean;
  onTitleChange?(title: string): void;
}

/** Pages of the web and of the project's own files, under an address bar. */
export function WebPageView({
  renderer,
  target,
  placement,
  title,
  isShown,
  onTitleChange,
}: WebPageViewProps) {
  const inLocale = useInLocale();
  const ownAddress = addressOf(target);
  const [shown, setShown] = useState({ target, address: ownAddress, reads: 0 });
  // Another target, or the same opened anew, takes the place of wherever the user went.
  if (shown.target !== target) setShown({ ...shown, target, address: ownAddress });
  const { address, reads } = shown;
  const isWeb = isWebAddress(address) && URL.canParse(address);

  const [tab] = useState(() => createWebTab(inappBrowser));
  const latestTarget = useRef(target);
  latestTarget.current = target;
  // An unmount of a drawer tab closes the browser's tab just when no open plugin tab holds the
  // same target object. The cleanup reads the ref, so it judges the latest target without running
  // at each change of it.
  useEffect(() => {
    const isOpen = () => pluginTabs.state.get().tabs.some((open) => open.target === latestTarget.current);
    return () => {
      if (placement === 'drawer-tab' && !isOpen()) tab.close();
    };
  }, [tab, placement]);
  const tabState = useStore(tab.state);
  const { tabs } = useStore(inappBrowser.state);
  const { own, guests } = isWeb && tabState.status === 'open' ? tabState : { own: [], guests: [] };
  // Newest first, without tabs that have been closed: own `['a', 'link']` gives `link` as `ownTab`
  // and `a` as `opener`; once `link` is gone, `a` is `ownTab` and there is no opener.
  const findTabs = (tabIds: readonly string[]) =>
    tabIds.flatMap((tabId) => tabs.filter(({ id }) => id === tabId)).reverse();
  const [guest] = findTabs(guests);
  const [ownTab, opener] = findTabs(own);
  const openTab = guest ?? ownTab;
  // An agent's page stays where it is.
  const isUsers = !guest && !ownTab?.isAgents;
  const canGoBack = isUsers && ownTab?.canGoBack;
  const previous = guest ? ownTab : opener;
  // The browser's own screen has buttons for the tab that it shows, which may be another one.
  const drivesTab = useStore(activeRoute.currentId) !== 'browser' && openTab !== undefined;
  const typed = useTypedAddress(openTab?.url || address);
  const typedAddress = readTypedPageAddress(typed.text);
  const locale = useStore(appLocale);
  // A browser tab titled with its bare address gets the shorter name made from that address. The
  // target's own title counts while its own address is shown and no browser tab is open.
  const shownTitle =
    openTab || address !== ownAddress
      ? (openTab?.title !== openTab?.url && openTab?.title) || titleOfAddress(openTab?.url || address)
      : titleOfTarget(target, renderer, locale);
  // The ref keeps the effect to changes of the title: a parent that passes a new function at each
  // render is not told the same title again.
  const tellTitle = useRef(onTitleChange);
  tellTitle.current = onTitleChange;
  useEffect(() => tellTitle.current?.(shownTitle), [shownTitle]);

  // Ending the edit lets the page's address replace the text later. A text that yields no address
  // leaves the page where it is. The raised count makes a second submit of the same address a new
  // wish: `0 a` becomes `1 a`.
  function submit(event: FormEvent): void {
    event.preventDefault();
    typed.finish();
    if (typedAddress !== '') setShown({ ...shown, address: typedAddress, reads: reads + 1 });
  }
  // The tab's own history goes first. With own tabs `['a', 'link']` and nothing behind `link`,
  // this activates `a`; the web tab, following the active tab, then cuts its list back to `['a']`.
  function goBack(): void {
    const going = !canGoBack && previous ? inappBrowser.activate(previous.id) : inappBrowser.goBack();
    going.catch(toastError);
  }
  // Without an open tab the button appears just for local pages, where the new count changes the
  // key and so mounts `LocalPage` again to read the file.
  function reload(): void {
    if (openTab) inappBrowser.reload().catch(toastError);
    else setShown({ ...shown, reads: reads + 1 });
  }

  function page() {
    if (isWeb)
      return (
        <WebPage
          tab={tab}
          address={address}
          wish={`${reads} ${address}`}
          target={target}
          isShown={isShown}
          onSettled={typed.showPage}
        />
      );
    // A target may carry its content and no address. `LocalPage` then gets no path, as it does at
    // the target's own address, and reads by the target alone.
    if (address !== '' || typeof target.content === 'string') {
      const path = address === ownAddress ? undefined : address;
      return <LocalPage key={reads} target={target} path={path} title={title} isShown={isShown} />;
    }
    return (
      <p className="plugin-renderer-note">
        {inLocale({ zh: '未提供有效的网页地址', en: 'There is no address to show' })}
      </p>
    );
  }

  const labels = {
    back: inLocale({ zh: '后退', en: 'Back' }),
    forward: inLocale({ zh: '前进', en: 'Forward' }),
    reload: inLocale({ zh: '刷新页面', en: 'Reload the page' }),
    address: inLocale({ zh: '网页地址', en: 'Address' }),
    hint: inLocale({ zh: '输入网址或本地 HTML 路径…', en: 'Web address or path of an HTML file…' }),
    external: inLocale({ zh: '在系统浏览器中打开', en: 'Open in the browser' }),
  };
  const button = { variant: 'ghost', size: 'icon-sm' } as const;
  return (
    <div
      className="plugin-renderer"
      data-testid="plugin-renderer-host"
      data-surface="native-webview"
      data-renderer-id={renderer.id}
      data-placement={placement}
    >
      <form className="plugin-renderer-address" onSubmit={submit}>
        {drivesTab && (
          <>
            <IconButton {...button} tip={labels.back} disabled={!canGoBack && !previous} onClick={goBack}>
              <ArrowLeft aria-hidden />
            </IconButton>
            <IconButton
              {...button}
              tip={labels.forward}
              disabled={!isUsers || !openTab.canGoForward}
              onClick={() => inappBrowser.goForward().catch(toastError)}
            >
              <ArrowRight aria-hidden />
            </IconButton>
          </>
        )}
        {(drivesTab || !isWeb) && (
          <IconButton {...button} tip={labels.reload} disabled={!isUsers} onClick={reload}>
            <RotateCw aria-hidden />
          </IconButton>
        )}
        <Input
          size="xs"
          aria-label={labels.address}
          placeholder={labels.hint}
          spellCheck={false}
          value={typed.text}
          onValueChange={typed.write}
          onBlur={typed.finish}
        />
        {isWebAddress(typedAddress) && (
          <IconButton {...button} tip={labels.external} onClick={() => openInBrowser(typedAddress)}>
            <ExternalLink aria-hidden />
          </IconButton>
        )}
      </form>
      <div className="plugin-renderer-page" data-testid="plugin-renderer-native-viewport">
        {page()}
      </div>
    </div>
  );
}
