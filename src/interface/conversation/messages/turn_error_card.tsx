import { TriangleAlert } from 'lucide-react';
import { inLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { describeMessageError, isModelConnectionError } from './turn_error';
import './turn_error.css';

/** Why a turn has failed. */
export function TurnErrorCard({ error, hasCalls }: { error: string; hasCalls: boolean }) {
  const translate = useMessages();
  const { visible, raw } = describeMessageError(error);
  return (
    <div className="turn-error" role="alert" data-testid="message-error-card">
      <TriangleAlert aria-hidden />
      <div>
        <b>{translate(isModelConnectionError(error) ? 'chat.errorModelTitle' : 'chat.errorTitle')}</b>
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
