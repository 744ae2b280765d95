import { useEffect, useState } from 'react';
import type { ChatMessage } from '../../messages/records/chat_message';
import { isOpen } from '../../messages/records/message_parts';

/** So long without a change, an answer looks finished. */
const QUIET_MS = 2000;

/** Whether a turn goes on while nothing of its answer moves; a call at work shows that by itself. */
export function useQuiet({ status, parts }: Pick<ChatMessage, 'status' | 'parts'>): boolean {
  const [quietParts, setQuietParts] = useState<ChatMessage['parts']>();
  const isWaiting = status === 'streaming' && !parts.some((part) => isOpen(part) && part.type !== 'text');
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setQuietParts(parts), QUIET_MS);
    return () => clearTimeout(timer);
  }, [isWaiting, parts]);
  return isWaiting && quietParts === parts;
}
