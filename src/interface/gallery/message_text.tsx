/*
 * Renders one long sample message, whole at first, and streams it again when the button is
 * clicked. Loading the module registers the resource renderer and scripts the bridge, so both are
 * ready before the first render. Streaming is nothing but a growing length: the text is cut to it,
 * and a timer raises it until it reaches the end.
 */
import { useEffect, useState } from 'react';
import { getPage } from '../data/page';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { Button } from '../design/button';
import { notify } from '../design/notify';
import { MessageQuoteScopeProvider } from '../resources/view_contexts';
import { setMarkdownResourceRenderer } from '../rich_content/elements/resource_renderer';
import { listOpenUIComponents } from '../rich_content/generative_ui/openui_library';
import { Markdown } from '../rich_content/markdown/markdown';
import { ProjectResourceScopeProvider } from '../rich_content/project_resource_scope';
import { ResourceBlock } from '../rich_content/resources/resource_block';
import messageSample from './message_sample.md?raw';

/**
 * Each component's own example becomes a fenced block, so a component added to the library shows
 * up here without a change.
 */
const cards = listOpenUIComponents().map(({ example }) => `:::openui\n${example}\n:::\n`);
const sample = [messageSample, ...cards].join('\n');
/**
 * With a step each 60 ms this makes about 400 characters a second, rendering time aside.
 */
const CHUNK = 24;
const CHUNK_MS = 60;

const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="480" height="200">
  <linearGradient id="sky" x2="0" y2="1"><stop stop-color="#7db9fc"/><stop offset="1" stop-color="#ddf2f3"/></linearGradient>
  <rect width="480" height="200" fill="url(#sky)"/><path d="M0 200 130 70l90 90 60-50 200 90z" fill="#066e73"/>
</svg>`;

setMarkdownResourceRenderer(ResourceBlock);
// The existing override is spread first, so the two methods below replace its own of the same name
// and the rest stays.
scriptBridge({
  ...getPage()?.__desktopBridgeOverride, // Other sections have theirs.
  // Any path that ends in .svg gets the same picture, and any other fails as not found, so the
  // sample can show both outcomes.
  async readProjectResource({ path }) {
    if (!path.endsWith('.svg')) return { ok: false, errorCode: 'NOT_FOUND', message: '文件不存在' };
    return { ok: true, mime: 'image/svg+xml', etag: path, bytes: new TextEncoder().encode(picture) };
  },
  revealProjectResourceInFinder: async () => true,
});
/**
 * Kept outside the component so that the provider gets the same object on each render, of which
 * streaming causes many.
 */
const scope = { projectId: 'gallery' };
const quoteScope = () => ({ quoteResource: ({ name }: { name: string }) => notify.info(name) });

/** Everything that a message can hold, as it stands and as it streams in. */
export function MessageText() {
  const [length, setLength] = useState(sample.length);
  const isStreaming = length < sample.length;

  // Without a dependency list this runs after each render, so each step sets the timer for the
  // next. The last step may overshoot: a text of 50 characters goes 0, 24, 48, 72, which slice
  // allows, and then the streaming ends.
  useEffect(() => {
    if (!isStreaming) return;
    const timer = setTimeout(() => setLength((shown) => shown + CHUNK), CHUNK_MS);
    return () => clearTimeout(timer);
  });

  return (
    <section className="gallery-section">
      <h2>Message text</h2>
      <div className="gallery-rows" style={{ maxWidth: 760 }}>
        <Button variant="outline" size="sm" onClick={() => setLength(0)}>
          Stream it
        </Button>
        <ProjectResourceScopeProvider value={scope}>
          <MessageQuoteScopeProvider value={quoteScope}>
            <Markdown text={sample.slice(0, length)} streaming={isStreaming} streamId="sample" />
          </MessageQuoteScopeProvider>
        </ProjectResourceScopeProvider>
      </div>
    </section>
  );
}
