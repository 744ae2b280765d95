import { TriangleAlert } from 'lucide-react';
import { plainChatError } from '../../messages/records/chat_errors';
import { inLocale, useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import './turn_error.css';

interface DescribedError {
  title: 'chat.errorModelTitle' | 'chat.errorTitle';
  visible: string;
  /** The whole text, where the user reads something simpler. */
  raw?: string;
}

/** Whether the failure lies between here and the model rather than in the turn. */
const isModelConnectionError = (error: string): boolean =>
  /stream|eof|50[234]|responses|openai|connection|model service|连接|模型服务/i.test(error);

export function describeMessageError(error: string): DescribedError {
  const title = isModelConnectionError(error) ? 'chat.errorModelTitle' : 'chat.errorTitle';
  if (!error.includes('[FORBIDDEN] resource space mismatch'))
    return { title, visible: plainChatError(error) };
  const visible = inLocale({
    zh: '当前环境无法读取该资源',
    en: 'This resource can’t be read from here',
  });
  return { title, visible, raw: error };
}

/** Why a turn has failed. Those who hear the screen are told when it happens, by the list of messages. */
export function MessageErrorCard({ error, hasCalls }: { error: string; hasCalls: boolean }) {
  const inLocale = useInLocale();
  const translate = useMessages();
  const { title, visible, raw } = describeMessageError(error);
  return (
    <div className="turn-error" data-testid="message-error-card">
      <TriangleAlert aria-hidden />
      <div>
        <b>{translate(title)}</b>
        <p>{visible}</p>
        {raw && (
          <details data-testid="message-error-debug">
            <summary>{inLocale({ zh: '调试详情', en: 'Details for debugging' })}</summary>
            <pre>{raw}</pre>
          </details>
        )}
        {hasCalls && <small>{translate('chat.errorRetainedHint')}</small>}
      </div>
    </div>
  );
}
