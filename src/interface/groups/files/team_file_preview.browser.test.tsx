import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { TeamFilePreview } from './team_file_preview';

test('shows a long line in several rows, and copies it as one', async () => {
  const text = `{\n${'"a",'.repeat(20_000)}\n}\n`;
  const place = document.createElement('div');
  document.body.append(place);
  const nothing = () => undefined;
  createRoot(place).render(
    <TeamFilePreview
      entry={{ name: 'a.json', path: 'a.json', kind: 'file', sizeBytes: text.length }}
      teamId="team"
      spaceId={null}
      isLoading={false}
      error=""
      blobUrl=""
      text={text}
      onRetry={nothing}
      onReveal={nothing}
    />,
  );
  const body = await vi.waitUntil(() => document.querySelector('[data-testid="team-files-code-body"]'));
  const numbers = [...body.querySelectorAll('[aria-hidden]')]
    .map(({ textContent }) => textContent)
    .join('\n');
  expect(numbers).toBe(`1\n2${'\n'.repeat(8)}3\n4`);
  getSelection()?.selectAllChildren(body);
  const clipboardData = new DataTransfer();
  body.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
  expect(clipboardData.getData('text/plain')).toBe(text);
});
