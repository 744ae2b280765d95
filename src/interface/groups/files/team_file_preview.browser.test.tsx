/*
 * Draws the preview in a real browser, which media errors, selections and copy events need, and
 * checks a film that can't be played and an overlong line.
 */
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { TeamFilePreview } from './team_file_preview';

function show(name: string, content: { text?: string; blobUrl?: string }): void {
  const place = document.createElement('div');
  document.body.append(place);
  const nothing = () => undefined;
  createRoot(place).render(
    <TeamFilePreview
      entry={{ name, path: name, kind: 'file', sizeBytes: 1000 }}
      teamId="team"
      spaceId={null}
      isLoading={false}
      error=""
      isRefused={false}
      blobUrl=""
      text=""
      onRetry={nothing}
      onReveal={nothing}
      {...content}
    />,
  );
}

test('says so when the browser can’t play a film', async () => {
  show('film.mp4', { blobUrl: URL.createObjectURL(new Blob(['no film'])) });
  await expect
    .element(page.getByTestId('team-files-preview-fallback'))
    .toHaveTextContent('该格式不支持内联预览');
});

test('shows a long line in several rows, and copies it as one', async () => {
  // The second line has 20,000 × 4 = 80,000 letters, which makes eight rows of 10,000.
  const text = `{\n${'"a",'.repeat(20_000)}\n}\n`;
  show('a.json', { text });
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
