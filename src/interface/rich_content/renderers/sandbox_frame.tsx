/*
 * Shows an extension's page in a frame and ties it to the app through a link. The HTML is loaded
 * and sealed first, and the frame is drawn only while the page has its turn. The frame's load and
 * its ready message are noted on the link, which carries context, theme and data updates out and
 * brings the page's requests to the handlers built here. Those handlers outlive single renders and
 * so read current props through a ref. Requests to open a web page wait for a dialog, and messages
 * to a conversation pass several checks before they are said.
 */
import { useEffect, useRef, useState } from 'react';
import { isRecord } from '../../../shared/api/json_record';
import { isCorePackage } from '../../../shared/package_ids';
import { loadPluginRendererAsset } from '../../data/window_operations';
import { ConfirmDialog } from '../../design/confirm_dialog';
import { observeDocumentTheme } from '../../design/document_theme';
import { formatErrorMessage } from '../../design/notify';
import { usePageTurn } from '../../resources/page_turns';
import { ScriptedFrame } from '../../resources/scripted_frame';
import { pageStorage } from '../../stores/page_storage';
import { type CatalogRenderer, rendererPluginId } from '../../stores/renderer_catalog';
import { inLocale, useInLocale } from '../../texts/bilingual_text';
import { showName } from '../../texts/visible_controls';
import { requireConversation } from '../entities/assistant_message_sinks';
import { sayInSession } from '../speaking/say_in_session';
import { speakForUser } from '../speaking/speak_for_user';
import { followExtension, isExtensionActive } from './installed_extension';
import { createPageWishes, type PageWishes } from './page_wishes';
import { PausedPage } from './paused_page';
import type { PluginMessage, PluginMessageSink } from './plugin_message_sinks';
import { rendererClient } from './renderer_client';
import { createRendererLink } from './renderer_link';
import {
  cleanTarget,
  createRendererInit,
  getRendererTheme,
  READY_MESSAGE,
  type RendererView,
} from './renderer_protocol';
import { createRendererRequests, isInlinePlacement } from './renderer_requests';
import { onRendererUpdated } from './renderer_updates';
import { sealExtensionDocument } from './sealed_document';

/** Of a frame in a message, until its page asks for another. */
const FIRST_HEIGHT = 160;
const EXTENSION_GONE = { zh: '该插件已被移除或停用。', en: 'This extension was removed or switched off.' };

interface SandboxFrameProps extends RendererView {
  title: string;
  isShown: boolean;
  onSendMessage: PluginMessageSink;
  onTitleChange?(title: string): void;
}

/** The page as the extension wrote it, sealed. */
async function loadDocument(pluginId: string, rendererId: string, entry: string): Promise<string> {
  // A blank entry is refused here, before any asset is requested.
  if (entry.trim() === '') {
    const missing = {
      zh: `渲染器 ${rendererId} 未声明入口文件。`,
      en: `The renderer ${rendererId} names no page.`,
    };
    throw new Error(inLocale(missing));
  }
  const { html } = await loadPluginRendererAsset({ pluginId, rendererId, entry });
  if (html?.trim()) return sealExtensionDocument(html);
  throw new Error(inLocale({ zh: '插件渲染器入口内容为空。', en: 'The page of the renderer is empty.' }));
}

type LoadedPage = { html: string } | { error: string };

/** Reads the renderer's own page once: with another page comes another frame. */
function useRendererPage(renderer: CatalogRenderer): LoadedPage | null {
  const [page, setPage] = useState<LoadedPage | null>(null);
  const { id: rendererId, entry = '' } = renderer;
  const pluginId = rendererPluginId(renderer);
  useEffect(() => {
    // Cleared on unmount and when the page to load changes, so that a slow answer for an earlier
    // one can't overwrite the newer state.
    let isCurrent = true;
    loadDocument(pluginId, rendererId, entry).then(
      (html) => {
        if (isCurrent) setPage({ html });
      },
      (error) => {
        const failed = { zh: '插件渲染器加载失败。', en: 'The renderer could not be loaded.' };
        if (isCurrent) setPage({ error: formatErrorMessage(error, inLocale(failed)) });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [pluginId, rendererId, entry]);
  return page;
}

/**
 * `answer` settles the promise that `mayOpenPage` returned, so the page's request stays pending
 * until the user decides.
 */
interface PageQuestion {
  address: string;
  answer(isWanted: boolean): void;
}

function OpenPageDialog({
  title,
  question,
  onDone,
}: {
  title: string;
  question: PageQuestion;
  onDone(): void;
}) {
  const inLocale = useInLocale();
  // Both ways out of the dialog end here. The promise behind `answer` settles once, so if closing
  // follows confirming, the later `false` changes nothing.
  const finish = (isWanted: boolean) => {
    question.answer(isWanted);
    onDone();
  };
  return (
    <ConfirmDialog
      title={inLocale({ zh: `“${title}”想要打开一个网页`, en: `“${title}” wants to open a web page` })}
      question={inLocale({
        zh: '网页可能得知它刚读过的文件内容。只有在你想要打开时才继续。',
        en: 'The web page could learn what is in the shown file. Go on only if you meant to open it.',
      })}
      action={inLocale({ zh: '打开网页', en: 'Open the page' })}
      isUncalled
      isDestructive={false}
      testids={{ dialog: 'renderer-page-question', confirm: 'renderer-page-open' }}
      onConfirm={() => finish(true)}
      onClose={() => finish(false)}
    >
      {question.address && <p className="break-all font-mono text-sm">{showName(question.address)}</p>}
    </ConfirmDialog>
  );
}

/** Says for the user what the page wants said: only after asking, and while the page and its extension can be seen. */
async function sayForPage(
  message: PluginMessage,
  { renderer, target, placement }: RendererView,
  frame: Element | null,
  wishes: PageWishes,
  send: PluginMessageSink,
): Promise<void> {
  const pluginId = rendererPluginId(renderer);
  // Among messages, it speaks where they stand, which needn't be the conversation that one writes in.
  const sessionId = placement === 'message-block' ? target.sessionId : undefined;
  // Without a session of its own the message goes out through `send`, so the conversation it names
  // is checked before the user is asked.
  if (!sessionId) requireConversation(message.conversation);
  // A missing frame fails this check too, as do a hidden one and one inside an inert part of the
  // window.
  if (!frame?.checkVisibility() || frame.closest('[inert]'))
    throw new Error('[PERMISSION_DENIED] the page is out of sight');
  const requireExtension = async () => {
    if (!(await isExtensionActive(pluginId))) throw new Error(inLocale(EXTENSION_GONE));
  };
  await requireExtension();
  const from = inLocale({ zh: `来自插件 ${pluginId}：`, en: `From the extension ${pluginId}:` });
  // The wish wraps the whole exchange with the user, and its result tells whether the message was
  // said.
  const isSaid = await wishes.ask(() =>
    speakForUser({ from, text: message.text }, async (text) => {
      // Asked a second time because the user may take long to answer, and the extension can be
      // removed or switched off meanwhile.
      await requireExtension();
      // The text handed back by `speakForUser` is what gets sent, in place of the page's own.
      await (sessionId ? sayInSession(sessionId, text) : send({ ...message, text }));
    }),
  );
  // An unsent message becomes a rejection, so the request can't pass for done.
  if (!isSaid) throw new Error('[PERMISSION_DENIED] the user has not sent the message');
}

/** The page of an extension, shut off from everything but its port. */
export function SandboxFrame({ title, isShown, onSendMessage, onTitleChange, ...view }: SandboxFrameProps) {
  const inLocale = useInLocale();
  const { renderer, target, placement } = view;
  const page = useRendererPage(renderer);
  const [height, setHeight] = useState(FIRST_HEIGHT);
  const [isLoaded, setLoaded] = useState(false);
  const frame = useRef<HTMLIFrameElement>(null);
  const [question, setQuestion] = useState<PageQuestion | null>(null);

  // The link and its handlers are built in the first render and would otherwise keep that render's
  // props for good.
  const latest = useRef({ view, onSendMessage, onTitleChange });
  // Has no dependency list, so it runs after each render. It must stay above the effects below:
  // React runs them in order, and they may reach code that reads `latest`.
  useEffect(() => {
    latest.current = { view, onSendMessage, onTitleChange };
  });
  const [wishes] = useState(() => createPageWishes(pageStorage, rendererPluginId(renderer)));
  // One link serves each frame that is mounted in turn: opening a frame closes it, and that
  // frame's load and ready message are then noted on it again. It looks the frame's window up at
  // the time of use for the same reason.
  const [link] = useState(() =>
    createRendererLink({
      getFrameWindow: () => frame.current?.contentWindow,
      createInit: () => createRendererInit(latest.current.view),
      answer: createRendererRequests({
        client: rendererClient,
        getView: () => latest.current.view,
        sendMessage: (message) =>
          sayForPage(message, latest.current.view, frame.current, wishes, latest.current.onSendMessage),
        wishes,
        // Without a mounted frame this is false, so a missing page doesn't count as put away.
        isPutAway: () => Boolean(frame.current?.closest('aside[inert]')),
        mayOpenPage: ({ uri, path }) =>
          new Promise((answer) => setQuestion({ address: uri ?? path ?? '', answer })),
        changeTitle: (text) => latest.current.onTitleChange?.(text),
        changeHeight: setHeight,
      }),
    }),
  );
  useEffect(() => link.close, [link]);
  // React compares `target` by identity, so a new object with equal fields is pushed again.
  useEffect(() => link.pushContext({ placement, target: cleanTarget(target) }), [link, placement, target]);
  useEffect(
    () => observeDocumentTheme(() => link.push({ event: 'theme.updated', payload: getRendererTheme() })),
    [link],
  );
  useEffect(
    () =>
      onRendererUpdated(renderer.id, (update) => link.push({ event: 'renderer.updated', payload: update })),
    [link, renderer.id],
  );

  useEffect(() => {
    const receive = ({ source, data }: MessageEvent<unknown>) => {
      // Other windows can post here too, so only this frame's window counts. The null check is
      // needed because a detached frame has a null `contentWindow`, which would equal a null
      // source.
      const isOwn = source !== null && source === frame.current?.contentWindow;
      if (isOwn && isRecord(data) && data.type === READY_MESSAGE) link.noteReady();
    };
    window.addEventListener('message', receive);
    return () => window.removeEventListener('message', receive);
  }, [link]);

  // Starts as true, so the note about a missing extension doesn't flash up before
  // `followExtension` reports.
  const [isActive, setActive] = useState(true);
  const pluginId = rendererPluginId(renderer);
  useEffect(() => followExtension(pluginId, setActive), [pluginId]);

  // An inline frame takes the height that its page asks for, 160 at first, and only while the
  // frame itself is drawn. The notes and the paused page keep their natural height.
  const isInline = isInlinePlacement(placement);
  // The daemon's own pages tell nobody anything.
  const turn = usePageTurn(isCorePackage(pluginId) ? null : 'sealed', isShown, !isInline);
  useEffect(() => {
    // Losing the turn removes the frame, so the next one must not start out marked as loaded.
    if (!turn.mayShow) setLoaded(false);
  }, [turn.mayShow]);
  // Stands below the hooks, because React needs the same hooks in the same order in each render.
  // Returning the note instead of the frame also unloads the page.
  if (!isActive) {
    return (
      <p className="plugin-renderer-note" role="status" data-testid="plugin-renderer-gone">
        {inLocale(EXTENSION_GONE)}
      </p>
    );
  }
  return (
    <div
      className="plugin-renderer"
      data-testid="plugin-renderer-host"
      data-surface="sandbox-frame"
      data-renderer-id={renderer.id}
      data-placement={placement}
      data-inline={isInline || undefined}
      style={isInline && turn.mayShow && page && 'html' in page ? { height } : undefined}
    >
      {question && <OpenPageDialog title={title} question={question} onDone={() => setQuestion(null)} />}
      {!page && (
        <p className="plugin-renderer-note" role="status" data-testid="plugin-renderer-loading">
          {inLocale({ zh: `正在加载 ${title}…`, en: `Loading ${title}…` })}
        </p>
      )}
      {page && 'error' in page && (
        <p className="plugin-renderer-note" role="alert" data-testid="plugin-renderer-error">
          {page.error}
        </p>
      )}
      {!turn.mayShow && isShown && <PausedPage onShow={turn.takeTurn} />}
      {turn.mayShow && page && 'html' in page && (
        <ScriptedFrame
          ref={frame}
          title={title}
          data-testid="plugin-renderer-iframe"
          data-renderer-id={renderer.id}
          data-placement={placement}
          data-loaded={isLoaded || undefined}
          html={page.html}
          onOpening={link.close}
          onUse={wishes.renew}
          onLoad={() => {
            // The link has to hear of the load itself; `isLoaded` only feeds the `data-loaded`
            // attribute.
            link.noteLoad();
            setLoaded(true);
          }}
        />
      )}
    </div>
  );
}
