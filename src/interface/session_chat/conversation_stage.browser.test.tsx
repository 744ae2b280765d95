import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../design/design.css';
import '../rich_content/resources/resources.css';
import { ToolApprovalCard } from '../conversation/approvals/tool_approval_card';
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
  await userEvent.hover(page.getByText('A line.').first(), { position: { x: 40, y: 60 } });
  const { x, y } = field.element().getBoundingClientRect();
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
  await userEvent.keyboard('{End}');
  const scroller = page.getByTestId('scroller').element();
  await expect.poll(() => scroller.scrollTop).toBeGreaterThan(1000);
  expect(getComputedStyle(scroller).outlineStyle).toBe('none');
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
  await userEvent.click(page.getByLabelText('Text'));
  await userEvent.click(page.getByTestId('approval-approve-button'));
  expect(approve).toHaveBeenCalledOnce();
  // Not even for a moment: an input method would end its word.
  expect(leave).not.toHaveBeenCalled();
  root.unmount();
});
