/*
 * Draws a message of the system as a line with an icon, a label and a separator. The kind of the
 * message chooses the icon and decides whether it counts as a task; a task can also get a button
 * that opens it and a list of its artifacts below the line.
 */
import { ArrowRightLeft, Bookmark, Minimize2 } from 'lucide-react';
import { Button } from '../../design/button';
import { Separator } from '../../design/separator';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../design/tooltip';
import { openEntity } from '../../navigation/open_requests';
import { MarkdownResource } from '../../rich_content/elements/resource_renderer';
import { useInLocale } from '../../texts/bilingual_text';
import { copyTextOf } from './message_items';
import type { MessageViewProps } from './message_props';
import './system_notice.css';

/**
 * Kinds that aren't listed get the bookmark.
 */
const icons: ReadonlyMap<string, typeof Bookmark> = new Map([
  ['model_fallback', ArrowRightLeft],
  ['group_fallback', ArrowRightLeft],
  ['context_compact', Minimize2],
]);

/** One line about the conversation itself; below the result of a task, what the task has made. */
export function SystemNotice({ message }: Pick<MessageViewProps, 'message'>) {
  const inLocale = useInLocale();
  // The default stands in for undefined only. For a task, systemTooltip has two uses: it is the
  // tooltip's text and the id handed to openEntity, so without it there is no button.
  const { systemKind = 'generic', systemTooltip, parts } = message;
  const Icon = icons.get(systemKind) ?? Bookmark;
  // Status texts count only when the text parts give nothing. Texts a and b are joined by a blank
  // line, statuses a and b directly, as ab.
  const text = copyTextOf(parts) || parts.map((part) => (part.type === 'status' && part.text) || '').join('');
  const isTask = systemKind === 'task';
  // Attachments with another kind of address are passed over. One address may occur twice, which
  // is why the keys below include the index.
  const artifacts = parts.flatMap((part) =>
    isTask && part.type === 'attachment' && part.text?.startsWith('task://') ? part.text : [],
  );
  return (
    <div className="message" data-message-role="system">
      <div className="system-notice" data-slot="checkpoint" data-testid="conversation-checkpoint">
        <Icon aria-hidden />
        <NoticeLabel text={text} tooltip={systemTooltip} />
        {isTask && systemTooltip && (
          <Button
            size="2xs"
            variant="ghost"
            testid="task-result-open"
            onClick={() => openEntity('execution-task', systemTooltip)}
          >
            {inLocale({ zh: '查看', en: 'Show' })}
          </Button>
        )}
        <Separator className="w-auto flex-1" />
      </div>
      {artifacts.length > 0 && (
        <div className="message-body" data-testid="task-result-artifacts">
          {artifacts.map((address, index) => (
            <MarkdownResource key={`${address}:${index}`} href={address} intent="inline" />
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * With a tooltip the label is a real button, so the keyboard can reach it; the trigger's props
 * must be spread on it for the tooltip to work. Null, undefined and an empty tooltip give a plain
 * span.
 */
function NoticeLabel({ text, tooltip }: { text: string; tooltip?: string | null }) {
  if (!tooltip) return <span data-slot="checkpoint-trigger">{text}</span>;
  return (
    <Tooltip>
      <TooltipTrigger
        child={({ props }) => (
          <button {...props} type="button" data-slot="checkpoint-trigger">
            {text}
          </button>
        )}
      />
      <TooltipContent>{tooltip}</TooltipContent>
    </Tooltip>
  );
}
