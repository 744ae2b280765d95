import { ExternalLink, Globe, RotateCw } from 'lucide-react';
import { type FormEvent, useEffect, useState } from 'react';
import type { RendererTarget } from '../../../shared/api/window_records';
import { openExternal } from '../../data/desktop_api';
import { Button } from '../../design/button';
import { IconButton } from '../../design/icon_button';
import { Input } from '../../design/input';
import { formatErrorMessage, toastError } from '../../design/notify';
import { EmptyState } from '../../shell/empty_state';
import { useMessages } from '../../texts/message_formatter';
import { inLocale } from '../../tool_cards/names/bilingual_text';
import { readRendererResource } from './renderer_client';
import type { RendererView } from './renderer_protocol';

const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

/** What the address bar names at first: a web address before a file. */
function addressOf({ uri = '', path = '' }: RendererTarget): string {
  const places = [uri.trim(), path.trim()];
  return places.find(isWebAddress) ?? (places[1] || places[0] || '');
}

const openInBrowser = (address: string) => openExternal(address).catch(toastError);

type LoadedPage = { html: string } | { error: string };

interface LocalPageProps {
  target: RendererTarget;
  /** A file of the same project in place of the target's own. */
  path?: string;
  title: string;
}

/** A page from the project's files. Its scripts run, but without an origin and without a way to the application. */
function LocalPage({ target, path, title }: LocalPageProps) {
  const [page, setPage] = useState<LoadedPage | null>(null);
  const { uri, path: ownPath, content, projectId, teamId, scopeId, sessionId, spaceId } = target;
  useEffect(() => {
    let isCurrent = true;
    const show = (loaded: LoadedPage) => {
      if (isCurrent) setPage(loaded);
    };
    const place = { uri, path: ownPath, content, projectId, teamId, scopeId, sessionId, spaceId };
    readRendererResource(place, { path }).then(
      ({ text = '' }) => show({ html: text }),
      (error) => show({ error: formatErrorMessage(error) }),
    );
    return () => {
      isCurrent = false;
    };
  }, [path, uri, ownPath, content, projectId, teamId, scopeId, sessionId, spaceId]);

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
    <iframe
      title={title}
      data-testid="plugin-renderer-local-html-iframe"
      data-loaded
      srcDoc={page.html}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
    />
  );
}

/** This window has no view for pages of the web: they open where the user reads others. */
function WebPageNotice({ address }: { address: string }) {
  return (
    <EmptyState
      testid="plugin-renderer-web-notice"
      icon={Globe}
      heading={new URL(address).hostname}
      hint={inLocale({
        zh: '应用窗口内不显示网页，请在浏览器中查看。',
        en: 'Web pages open in your browser, not in this window.',
      })}
    >
      <Button size="sm" className="mt-item-gap" onClick={() => openInBrowser(address)}>
        <ExternalLink aria-hidden />
        {inLocale({ zh: '在系统浏览器中打开', en: 'Open in the browser' })}
      </Button>
    </EmptyState>
  );
}

interface WebPageViewProps extends RendererView {
  title: string;
}

/** Pages of the project's own files, under an address bar. */
export function WebPageView({ renderer, target, placement, title }: WebPageViewProps) {
  useMessages(); // The texts follow the language.
  const ownAddress = addressOf(target);
  const [shown, setShown] = useState({ ownAddress, address: ownAddress, typed: ownAddress, reads: 0 });
  // Another target takes the place of whatever was typed.
  if (shown.ownAddress !== ownAddress)
    setShown({ ownAddress, address: ownAddress, typed: ownAddress, reads: shown.reads + 1 });
  const { address, typed, reads } = shown;
  const reload = () => setShown({ ...shown, reads: reads + 1 });

  function submit(event: FormEvent): void {
    event.preventDefault();
    const wanted = typed.trim();
    if (wanted === '') return;
    setShown({ ...shown, address: wanted, typed: wanted, reads: reads + 1 });
    if (isWebAddress(wanted)) openInBrowser(wanted);
  }

  const isWeb = isWebAddress(address) && URL.canParse(address);
  const labels = {
    reload: inLocale({ zh: '刷新页面', en: 'Reload the page' }),
    address: inLocale({ zh: '网页地址', en: 'Address' }),
    hint: inLocale({ zh: '输入网址或本地 HTML 路径…', en: 'Web address or path of an HTML file…' }),
    external: inLocale({ zh: '在系统浏览器中打开', en: 'Open in the browser' }),
  };
  const button = { variant: 'ghost', size: 'icon-sm' } as const;

  function page() {
    if (isWeb) return <WebPageNotice address={address} />;
    if (address !== '' || typeof target.content === 'string') {
      const path = address === ownAddress ? undefined : address;
      return <LocalPage key={reads} target={target} path={path} title={title} />;
    }
    return (
      <p className="plugin-renderer-note">
        {inLocale({ zh: '未提供有效的网页地址', en: 'There is no address to show' })}
      </p>
    );
  }

  return (
    <div
      className="plugin-renderer"
      data-testid="plugin-renderer-host"
      data-surface="native-webview"
      data-renderer-id={renderer.id}
      data-placement={placement}
    >
      <form className="plugin-renderer-address" onSubmit={submit}>
        {!isWeb && (
          <IconButton {...button} label={labels.reload} tip={labels.reload} onClick={reload}>
            <RotateCw aria-hidden />
          </IconButton>
        )}
        <Input
          size="xs"
          aria-label={labels.address}
          placeholder={labels.hint}
          spellCheck={false}
          value={typed}
          onValueChange={(text) => setShown({ ...shown, typed: text })}
        />
        {isWebAddress(typed.trim()) && (
          <IconButton
            {...button}
            label={labels.external}
            tip={labels.external}
            onClick={() => openInBrowser(typed.trim())}
          >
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
