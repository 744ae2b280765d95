import { formatErrorMessage } from '../design/notify';
import { createScreenTexts } from '../texts/screen_texts';

const { getTexts } = createScreenTexts({
  'zh-CN': '操作失败，请稍后重试',
  'en-US': 'Something went wrong. Please try again.',
});

/** What a failure says to the user, without the status, codes and ids before it. */
export function describeFailure(failure: unknown): string {
  const message = formatErrorMessage(failure, failure instanceof Error ? '' : String(failure));
  const text = message.replace(/^HTTP \d+\s+\w+\s+\[[^\]]*\]\s*/, '').replace(/^\[[A-Z0-9_]+\]\s*/, '');
  return text.trim() || getTexts();
}
