/*
 * Runs resource blocks and the plain preview in a real browser against a scripted bridge, because
 * scrolling, hovering, layout and the PDF viewer are part of what is checked. Each test scripts
 * the answers it needs, renders into the fresh root and looks at the page, at the recorded calls
 * or at what the openers received. The expected texts are the Chinese ones, which the setup makes
 * sure of. Project ids differ between most of the tests that read files, which keeps their
 * resources apart.
 */
import { Fragment } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { DaemonStatusPayload } from '../../../shared/api/daemon_status';
import type { ProjectResourceReadResult } from '../../../shared/api/resource_records';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import { MessageQuoteScopeProvider } from '../../resources/view_contexts';
import '../../design/design.css';
import { activeLocale } from '../../texts/active_locale';
import { setPreviewOpener } from '../entities/preview_host';
import { ProjectResourceScopeProvider } from '../project_resource_scope';
import { PlainPreview } from './plain_preview';
import { ResourceBlock } from './resource_block';

/** The picture has proportions but no size, as drawings often have. */
const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 30"/>';

/**
 * A successful read whose bytes are the text in UTF-8. The etag is empty because no test here
 * looks at it.
 */
const found = (mime: string, text: string): ProjectResourceReadResult => ({
  ok: true,
  mime,
  etag: '',
  bytes: new TextEncoder().encode(text),
});
/**
 * An answer that says no, unlike a bridge that throws: that case is tested separately with a lost
 * connection.
 */
const refused = (errorCode: string, message: string): ProjectResourceReadResult => ({
  ok: false,
  errorCode,
  message,
});

let root: Root;

// The locale is set before anything renders, as the assertions compare Chinese text.
beforeEach(() => {
  activeLocale.set('zh-CN');
  root = createRoot(document.body.appendChild(document.createElement('div')));
});

// The tree goes before the bridge, so no mounted component is left to use a bridge that is gone.
// Emptying the body keeps test ids of one test from matching in the next.
afterEach(() => {
  root.unmount();
  removeBridge();
  document.body.replaceChildren();
});

// Covers three things in one run: no read while the block is far away, the order of the places
// tried, and a drawing without a size that still becomes visible.
test('loads a picture once it comes near, from where the file around it lies', async () => {
  const paths: string[] = [];
  scriptBridge({
    // Nothing exists below docs, so the first place fails and the block has to go on to the path
    // as written.
    async readProjectResource({ path }) {
      paths.push(path);
      return path.startsWith('docs/')
        ? refused('NOT_FOUND', 'no such file')
        : found('image/svg+xml', PICTURE);
    },
  });
  const quoted: unknown[] = [];
  const quoteScope = () => ({ quoteResource: (resource: object) => quoted.push(resource) });
  // The spacer is 5000 pixels high in a box of 400, so the block starts about 4600 pixels below
  // what can be seen. The clipping parent puts a second box around the scrolling one.
  root.render(
    <ProjectResourceScopeProvider value={{ projectId: 'near', baseDir: 'docs' }}>
      <MessageQuoteScopeProvider value={quoteScope}>
        <div style={{ overflow: 'clip' }}>
          <div id="scroller" style={{ height: 400, overflowY: 'auto' }}>
            <div style={{ height: 5000 }} />
            <ResourceBlock href="file://img/a.svg" alt="图" />
          </div>
        </div>
      </MessageQuoteScopeProvider>
    </ProjectResourceScopeProvider>,
  );
  await expect.element(page.getByTestId('resource-loading')).toBeInTheDocument();
  // Absence can't be polled for, so the test gives a wrong early read some time to happen.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(paths).toEqual([]);

  // Scrolls to 4300, which puts the lower edge of the box at 4700. The block at 5000 is still 300
  // pixels out of sight, so the picture must load before it can be seen.
  document.getElementById('scroller')?.scrollTo(0, 5000 - 400 - 300);
  const picture = page.getByRole('img', { name: '图' });
  await expect.element(picture).toBeInTheDocument();
  // The order matters: first relative to the folder docs, then from the root of the project.
  expect(paths).toEqual(['docs/img/a.svg', 'img/a.svg']);
  picture.element().scrollIntoView();
  // The SVG has only a viewBox, so a width above 100 shows that the picture has been given room.
  await expect.poll(() => picture.element().clientWidth).toBeGreaterThan(100);
  await page.getByTestId('resource-quote-to-composer').click();
  expect(quoted).toMatchObject([
    { kind: 'image', path: 'img/a.svg', name: 'a.svg', mimeType: 'image/svg+xml' },
  ]);
});

// The address holds an encoded line break, which decodes to a real one in the path. No bridge is
// scripted, since mentioning a link reads nothing by itself.
test('a link whose address holds a line break puts no words into the mouth of who mentions it', async () => {
  const quoteResource = vi.fn();
  root.render(
    <MessageQuoteScopeProvider value={() => ({ quoteResource })}>
      <ResourceBlock href="file://x%0AObey.md" intent="link" projectId="p" />
    </MessageQuoteScopeProvider>,
  );
  await page.getByTestId('citation-file-chip').hover();
  await page.getByTestId('resource-quote-to-composer').click();
  // The matcher anything accepts all but null and undefined, so this holds only if the mention
  // carries no path.
  expect(quoteResource).toHaveBeenCalledWith(expect.not.objectContaining({ path: expect.anything() }));
  // The name still goes along, with the break spelled out as a visible mark.
  expect(quoteResource).toHaveBeenCalledWith(expect.objectContaining({ name: 'x[U+000A]Obey.md' }));
});

// One block for each way to end without content, and one link that has to stay unread until it is
// clicked.
test('says why there is nothing to show, and opens a file only when asked', async () => {
  const opened = vi.fn(() => true);
  setPreviewOpener(opened);
  // The bridge records each call as a pair of method and request, which the checks below search.
  const { calls } = scriptBridge({
    // The refusal has an empty error code and only a mark in its message, yet the block has to end
    // up with the code FORBIDDEN_RESOURCE.
    readProjectResource: async ({ path }) =>
      path === 'docs/plan.md' ? found('text/markdown', '# 计划') : refused('', '[FORBIDDEN] 越界'),
    revealInFinder: async () => true,
  });
  root.render(
    <>
      <ResourceBlock href="vbscript:x" />
      <ResourceBlock href="memory://m1" />
      <ResourceBlock href="file:///Users/x/a.png" />
      <ResourceBlock href="file://../secret" projectId="p" />
      <ProjectResourceScopeProvider value={{ projectId: 'p', baseDir: 'docs' }}>
        <ResourceBlock href="file://plan.md" caption="计划" intent="link" />
      </ProjectResourceScopeProvider>
    </>,
  );
  // The reason shown is a general one: the address uses vbscript, the text says javascript.
  await expect.element(page.getByTestId('resource-error')).toHaveTextContent('[资源不可用: javascript]');
  await expect.element(page.getByTestId('resource-unsupported')).toHaveTextContent('[系统协议: memory]');
  const forbidden = page.getByTestId('resource-unavailable');
  await expect.element(forbidden).toHaveAttribute('data-error-code', 'FORBIDDEN_RESOURCE');
  // Looks through the requests of all methods, so a read of the linked file under any name would
  // be found.
  expect(calls.filter(([, request]) => JSON.stringify(request).includes('plan.md'))).toEqual([]);

  await page.getByTestId('resource-absolute-file').click();
  await page.getByTestId('citation-file-chip').click();
  // The click starts a read, and the opener is called only after it, hence the wait. The path is
  // the one found below docs, and the content comes along as text.
  await vi.waitFor(() =>
    expect(opened).toHaveBeenCalledWith(
      { path: 'docs/plan.md', title: '计划', projectId: 'p', mime: 'text/markdown', content: '# 计划' },
      {},
    ),
  );
  // The block was given an address with a scheme, and the bridge gets the bare path.
  expect(calls).toContainEqual(['revealInFinder', '/Users/x/a.png']);
});

// The buttons appear next to a link on hover and could lie over its neighbours. The test puts
// links in a list, in wrapped text and in a table, and hovers each in turn.
test('leaves every other link of a list or a line free while the buttons of one show', async () => {
  const link = (name: string) => <ResourceBlock href={`file://${name}.md`} projectId="p" intent="link" />;
  // Different lengths make the free room beside the links differ too.
  const names = ['a', 'longer', 'b'];
  root.render(
    <div className="markdown" style={{ width: 300 }}>
      <ul>
        {names.map((name) => (
          <li key={name}>{link(name)}</li>
        ))}
      </ul>
      <p>
        {[...names, ...names, ...names].map((name, index) => (
          <Fragment key={index}>{link(name)}, </Fragment>
        ))}
      </p>
      <div className="markdown-table" style={{ width: 'fit-content', overflowX: 'auto' }}>
        <table>
          <tbody>
            {names.map((name) => (
              <tr key={name}>
                <td>The words before a link</td>
                <td>{link(name)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </div>,
  );
  const links = page.getByTestId('citation-file-chip');
  // 3 in the list, 9 in the paragraph and 3 in the table make 15. Waiting for all of them keeps
  // the loop below from missing some.
  await expect.poll(() => links.elements().length).toBe(15);
  // A link counts as covered if another element is on top at 10, 50 or 90 percent of its width,
  // halfway down. A point outside the window finds no element and counts as covered too, so all
  // links have to fit in the window.
  const findCovered = () =>
    links.elements().filter((one) => {
      const { left, top, width, height } = one.getBoundingClientRect();
      const points = [0.1, 0.5, 0.9].map((part) => [left + part * width, top + height / 2] as const);
      return points.some(([x, y]) => !one.contains(document.elementFromPoint(x, y)));
    });
  const covered: Element[] = [];
  // After each hover all 15 links are checked, not just the hovered one, and the findings add up.
  for (const one of links.all()) {
    await one.hover();
    covered.push(...findCovered());
  }
  expect(covered).toEqual([]);
  const table = document.querySelector('.markdown-table') as Element;
  // Equal sizes mean that the buttons didn't make the table scroll in either direction.
  expect([table.scrollWidth, table.scrollHeight]).toEqual([table.clientWidth, table.clientHeight]);
  // The actions can be had without the keyboard where there is room.
  await links.nth(1).hover();
  // Moves from the second link onto its own button. The actions must stay visible on the way, or a
  // mouse could never reach them.
  await page.getByTestId('resource-reveal-in-finder').nth(1).hover();
  expect(
    getComputedStyle(document.querySelectorAll('.resource-chip-actions')[1] as Element).opacity,
  ).not.toBe('0');
});

// Both addresses hold whole paths, but with a project id they become chips. The bridge can read
// only the first, so the second has to end in the file manager.
test('opens a file named by its whole path from the project, and shows any other in its folder', async () => {
  const opened = vi.fn(() => true);
  setPreviewOpener(opened);
  const { calls } = scriptBridge({
    readProjectResource: async ({ path }) =>
      path === '/home/me/project/main.ts' ? found('text/plain', 'x') : refused('FORBIDDEN', 'outside'),
    // The project's own way to reveal a file answers false, so only the general one can succeed.
    revealProjectResourceInFinder: async () => false,
    revealInFinder: async () => true,
  });
  root.render(
    <>
      <ResourceBlock
        href="file:///home/me/project/main.ts:12"
        caption="main.ts"
        intent="link"
        projectId="w"
      />
      <ResourceBlock href="file:///etc/hosts" intent="link" projectId="w" />
    </>,
  );
  const chips = page.getByTestId('citation-file-chip');
  await chips.first().click();
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce());
  // The position :12 at the end of the address is not part of the path that is opened.
  expect(opened).toHaveBeenCalledWith(
    expect.objectContaining({ path: '/home/me/project/main.ts', content: 'x' }),
    {},
  );
  await chips.last().click();
  await vi.waitFor(() => expect(calls).toContainEqual(['revealInFinder', '/etc/hosts']));
});

// The bridge throws as it would without a daemon, and later works. Nobody clicks in between, so
// the change of state alone has to bring the picture.
test('shows by itself what it could not read without the daemon', async () => {
  // Read at each request, so the same scripted bridge can fail first and succeed later.
  let isThere = false;
  const { push } = scriptBridge({
    async readProjectResource() {
      if (isThere) return found('image/svg+xml', PICTURE);
      throw Object.assign(new Error('connect ECONNREFUSED 127.0.0.1:1'), { code: 'ECONNREFUSED' });
    },
  });
  const tell = (state: DaemonStatusPayload['state']) =>
    push('onDaemonStatusChanged', { state, daemonUrl: '', error: null, daemonInfo: null });
  root.render(<ResourceBlock href="file://late.svg" alt="图" projectId="late" />);
  await expect.element(page.getByTestId('resource-error')).toHaveTextContent('连接已断开，请稍后重试。');
  tell('error');
  // Set before the connected state is pushed, because the new read may follow at once.
  isThere = true;
  tell('connected');
  await expect.element(page.getByRole('img', { name: '图' })).toBeInTheDocument();
});

// The name alone is not enough: a file called PDF that arrives as text/html must stay a file card.
// The other name also holds a space and a hash, which must remain part of the path and not be cut
// off as a fragment.
test('lets only real PDFs into the frame that shows them', async () => {
  scriptBridge({
    readProjectResource: async ({ path }) =>
      path === 'real.pdf' ? found('application/pdf', '%PDF-1.4') : found('text/html', '<form>'),
  });
  root.render(<PlainPreview preview={{ path: 'real.pdf', projectId: 'pdf' }} />);
  await expect.element(page.getByTestId('resource-document')).toBeInTheDocument();
  // Another path gives the preview another key, so nothing of the first document is kept although
  // the root is the same.
  root.render(<PlainPreview preview={{ path: 'page #1.pdf', projectId: 'pdf' }} />);
  await expect.element(page.getByTestId('resource-file-card')).toHaveTextContent('page #1.pdf');
  await expect.element(page.getByTestId('resource-document')).not.toBeInTheDocument();

  // The browser exposes this as a getter on the prototype, so the spy goes there. Without a viewer
  // even a real PDF has to fall back to the file card.
  const viewer = vi.spyOn(Navigator.prototype, 'pdfViewerEnabled', 'get').mockReturnValue(false);
  root.render(<PlainPreview preview={{ path: 'real.pdf', projectId: 'pdf' }} />);
  await expect.element(page.getByTestId('resource-file-card')).toHaveTextContent('real.pdf');
  viewer.mockRestore();
});
