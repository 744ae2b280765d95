/*
 * Mounts the conversation stage in a real browser, where layering, focus, key scrolling and text
 * selection come from stylesheets, browser defaults and event handlers acting together. Each test
 * renders into a new div through its own React root and unmounts it at the end, which also takes
 * the stage's listeners away. Focus and selection belong to the whole document and carry over from
 * one step to the next, so the order of clicks and keys within a test matters. The stage is 400
 * pixels high, so that longer content has to scroll.
 */
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../design/design.css';
import '../rich_content/resources/resources.css';
import { ToolApprovalCard } from '../conversation/approvals/tool_approval_card';
import { ConversationMessageFlow } from '../conversation/timeline/conversation_message_flow';
import type { ChatMessage } from '../messages/records/chat_message';
import { Markdown } from '../rich_content/markdown/markdown';
import { ConversationStage } from './conversation_stage';

it('keeps what lies behind the composer there, also under the mouse', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ids = { scrollerTestId: 'scroller', composerTestId: 'composer', jumpTestId: 'jump' };
  root.render(
    <div style={{ display: 'flex', height: 400 }}>
      <ConversationStage {...ids} composer={<textarea aria-label="Message" />}>
        {() => <Markdown text={`\`\`\`\n${'A line.\n'.repeat(60)}\`\`\``} />}
      </ConversationStage>
    </div>,
  );
  const field = page.getByLabelText('Message');
  await expect.element(field).toBeVisible();
  // The pointer has to rest on the code block while the point below is probed, because styles that
  // apply on hover could lift parts of the block above the composer.
  await userEvent.hover(page.getByText('A line.').first(), { position: { x: 40, y: 60 } });
  const { x, y } = field.element().getBoundingClientRect();
  // The browser names the topmost element at a point, here 5 pixels inside the field's corner.
  // Content painted over the composer would be found instead of the field.
  expect(document.elementFromPoint(x + 5, y + 5)).toBe(field.element());
  root.unmount();
});

it('is scrolled by keys after a click into it', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ids = { scrollerTestId: 'scroller', composerTestId: 'composer', jumpTestId: 'jump' };
  root.render(
    // The page around it can have the focus, too.
    <div tabIndex={-1} style={{ display: 'flex', height: 400 }}>
      <ConversationStage {...ids}>{() => <p style={{ height: 2000 }}>Words.</p>}</ConversationStage>
    </div>,
  );
  await userEvent.click(page.getByText('Words.'), { position: { x: 40, y: 60 } });
  // The paragraph doesn't take the room's ref, so the stage has no list handle and its key handler
  // leaves End to the browser. That works only if the click has put the focus where the scroller
  // gets the key.
  await userEvent.keyboard('{End}');
  const scroller = page.getByTestId('scroller').element();
  // A paragraph of 2000 pixels in a stage of 400 leaves roughly 1600 to scroll, so a position past
  // 1000 is near the end. Polling allows for a scroll that takes several frames.
  await expect.poll(() => scroller.scrollTop).toBeGreaterThan(1000);
  expect(getComputedStyle(scroller).outlineStyle).toBe('none');
  root.unmount();
});

it('leads who clicks into it to the message field, and takes the keys for which that has no use', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ids = { scrollerTestId: 'scroller', composerTestId: 'composer', jumpTestId: 'jump' };
  const messages = Array.from({ length: 60 }, (_, line): ChatMessage => {
    const parts = [{ id: `${line}t`, type: 'text', text: `Line ${line}.`, state: 'done' }] as const;
    return { id: `${line}`, role: 'assistant', parts: [...parts], createdAt: '', status: 'complete' };
  });
  root.render(
    <div style={{ display: 'flex', height: 400 }}>
      <ConversationStage {...ids} composer={<textarea aria-label="Words" data-message-field="" />}>
        {(room) => <ConversationMessageFlow {...room} sessionId="s" messages={messages} />}
      </ConversationStage>
    </div>,
  );
  const field = page.getByLabelText('Words');
  await expect.element(page.getByText('Line 59.')).toBeVisible();
  const scroller = page.getByTestId('scroller').element();
  const words = page.getByText('Line 25.');
  const onWords = { position: { x: 10, y: 10 } };
  /** Which of the keys scroll. */
  const findScrolling = async (...keys: string[]) => {
    const found: string[] = [];
    for (const key of keys) {
      // Starting in the middle leaves room both ways, so that a key for either direction changes
      // the position. It also undoes what the key before has scrolled.
      scroller.scrollTop = 1000;
      await userEvent.keyboard(key);
      if (scroller.scrollTop !== 1000) found.push(key);
    }
    return found;
  };
  scroller.scrollTop = 1000;
  await expect.element(words).toBeVisible();
  // A click ends what was selected, also one into the selection itself.
  getSelection()?.selectAllChildren(words.element());
  // The selection is the same at the press and at the click, and the click is a single one without
  // Shift. The stage therefore takes it as ending the selection and moves on to the field,
  // although the text may still be selected at that moment.
  await userEvent.click(words, onWords);
  expect([document.activeElement, String(getSelection())]).toEqual([field.element(), '']);
  const keys = ['{PageUp}', '{PageDown}', '{Home}', '{ArrowUp}', '{ArrowDown}', ' '];
  // An empty field has no use for any of these keys. The space is scrolled with and not typed, so
  // the field is still empty afterwards.
  expect(await findScrolling(...keys)).toEqual(keys);
  await userEvent.keyboard('word');
  // With text in the field, arrows, Home and the space belong to writing. The page keys still
  // scroll the messages, as long as the text fits into the field without scrolling.
  expect(await findScrolling(...keys)).toEqual(['{PageUp}', '{PageDown}']);
  await userEvent.keyboard('{Enter}'.repeat(9));
  // The line breaks make the text higher than the field, so now the page keys have a use there as
  // well.
  expect(await findScrolling(...keys)).toEqual([]);

  const readFocus = async (press: () => Promise<void>, key: string) => {
    scroller.scrollTop = 1000;
    await press();
    await userEvent.keyboard(key);
    return document.activeElement;
  };
  // Pressing the pointer on the field itself marks it as the place of writing again, so selecting
  // all stays within its text.
  expect(await readFocus(() => userEvent.click(field), '{Control>}a{/Control}')).toBe(field.element());
  // The second click of the pair leaves a word selected, and then the stage doesn't move the focus
  // to the field. The space reaches the scroller instead of replacing text.
  expect(await readFocus(() => userEvent.dblClick(words, onWords), ' ')).toBe(scroller);
  // The field still holds its lines, but that doesn't matter here: after a click into the
  // messages, selecting all means them, and the scroller takes the focus from the field.
  expect(await readFocus(() => userEvent.click(words, onWords), '{Control>}a{/Control}')).toBe(scroller);
  expect(getSelection()?.containsNode(page.getByText('Line 59.').element(), true)).toBe(true);
  root.unmount();
});

it('leaves the focus in the text when a button is pressed in mid-sentence', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ids = { scrollerTestId: 'scroller', composerTestId: 'composer', jumpTestId: 'jump' };
  const [approve, leave] = [vi.fn(), vi.fn()];
  const call = { callId: 'c', name: 'run', argumentsJson: '{}', state: 'pending_approval' } as const;
  root.render(
    <div style={{ display: 'flex', height: 400 }}>
      <ConversationStage {...ids} composer={<textarea aria-label="Text" onBlur={leave} />}>
        {() => <ToolApprovalCard part={{ type: 'tool-approval', id: 'a', ...call }} onDecision={approve} />}
      </ConversationStage>
    </div>,
  );
  // The field needs the focus first. Otherwise there would be none to lose, and the check for blur
  // would pass without proving anything.
  await userEvent.click(page.getByLabelText('Text'));
  await userEvent.click(page.getByTestId('approval-approve-button'));
  expect(approve).toHaveBeenCalledOnce();
  // Not even for a moment: an input method would end its word.
  expect(leave).not.toHaveBeenCalled();
  root.unmount();
});

it('leads to the end of an answer that grows, but not from a box that scrolls by itself', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ids = { scrollerTestId: 'scroller', composerTestId: 'composer', jumpTestId: 'jump' };
  // Drawing again on the same root with the same message id lets the answer grow in place, as a
  // running one does, and keeps the scroll position and the focus.
  const draw = (lines: number) => {
    const text = 'A line.\n\n'.repeat(lines);
    const parts: ChatMessage['parts'] = [{ id: 't', type: 'text', text, state: 'done' }];
    const messages: ChatMessage[] = [
      { id: 'm', role: 'assistant', parts, createdAt: '', status: 'complete' },
    ];
    root.render(
      <div style={{ display: 'flex', height: 400 }}>
        <ConversationStage {...ids}>
          {(room) => (
            <>
              <pre tabIndex={-1} style={{ height: 40, overflow: 'auto' }}>
                {'Words.\n'.repeat(20)}
              </pre>
              <ConversationMessageFlow {...room} sessionId="s" messages={messages} />
            </>
          )}
        </ConversationStage>
      </div>,
    );
  };
  draw(60);
  await expect.element(page.getByText('A line.').last()).toBeVisible();
  const scroller = page.getByTestId('scroller').element();
  const box = page.getByText('Words.');
  const toEnd = () => scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
  await userEvent.click(box);
  // The box scrolls by itself, so the stage neither leads the click away from it nor takes its
  // keys. End moves the box, and the conversation stays far from its own end.
  await userEvent.keyboard('{End}');
  await expect.poll(() => box.element().scrollTop).toBeGreaterThan(100);
  expect(toEnd()).toBeGreaterThan(1000);
  await userEvent.click(page.getByText('A line.').first());
  // On its way there.
  window.addEventListener('keydown', () => requestAnimationFrame(() => draw(120)), { once: true });
  await userEvent.keyboard('{End}');
  // The growth has to be awaited first. The distance to the end could otherwise be zero at the old
  // end, before the new lines are there.
  await expect.poll(() => scroller.scrollHeight).toBeGreaterThan(3000);
  await expect.poll(toEnd).toBeLessThan(1);
  root.unmount();
});

it('is selected only as far as the pointer is, also over the composer', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const ids = { scrollerTestId: 'scroller', composerTestId: 'composer', jumpTestId: 'jump' };
  root.render(
    <div style={{ display: 'flex', height: 400 }}>
      <ConversationStage {...ids} composer={<textarea aria-label="Field" />}>
        {() => Array.from({ length: 60 }, (_, line) => <p key={line}>Line {line}.</p>)}
      </ConversationStage>
    </div>,
  );
  const field = page.getByLabelText('Field');
  // The drag ends over the composer, which lets the pointer through to the messages while they are
  // being selected. Forcing it skips the check that the target itself receives the pointer.
  await userEvent.dragAndDrop(page.getByText('Line 3.'), field, { force: true });
  await expect.poll(() => String(getSelection())).toContain('Line 8.');
  expect(String(getSelection())).not.toContain('Line 59.');
  expect(page.getByTestId('scroller').element().scrollTop).toBe(0);
  // Once the selecting is over, the composer must take the pointer again, or this click would land
  // on the messages behind it.
  await userEvent.click(field);
  expect(document.activeElement).toBe(field.element());
  root.unmount();
});
