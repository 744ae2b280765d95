/*
 * Shows a mail as an article: a header with its sender and kind, then the body as Markdown. The
 * kind picks tone, icon and badge from one table. A mail with a `fromAgentId` gets a button that
 * opens that agent, with name, role and picture worked out by `describeMailAuthor`; a mail without
 * one gets a plain label.
 */
import { Bell, Mail, Reply } from 'lucide-react';
import { useId, useMemo } from 'react';
import { Badge } from '../../design/badge';
import { toastError } from '../../design/notify';
import type { AgentMailBlock } from '../../messages/agent_mail';
import { ResourceImage } from '../../resources/images/resource_image';
import { useEntityRefDisplay } from '../../rich_content/entities/entity_titles';
import { openEntityRef } from '../../rich_content/entities/open_entity';
import { Markdown } from '../../rich_content/markdown/markdown';
import { LOCAL_SPACE_ID } from '../../stores/workspace_store';
import { useInLocale } from '../../texts/bilingual_text';
import { describeMailAuthor } from './mail_author';
import './agent_mail.css';

/**
 * The keys are the values of `mailKind`, so they are data and must not be translated; only `badge`
 * is shown. A new kind needs an entry, as the card reads it without a fallback.
 */
const looks = {
  回信: { tone: 'info', Icon: Reply, badge: { zh: '回信', en: 'Reply' } },
  请求邮件: { tone: 'warning', Icon: Mail, badge: { zh: '协作请求', en: 'Request' } },
  通知: { tone: 'secondary', Icon: Bell, badge: { zh: '协作通知', en: 'Notice' } },
} as const;

/** A mail from one agent to another. */
export function AgentMailCard({ mail }: { mail: AgentMailBlock }) {
  const inLocale = useInLocale();
  const { mailId, mailKind, fromAgentId, cleanBody } = mail;
  const { tone, Icon, badge } = looks[mailKind];
  // Differs from card to card, so that each article on a screen takes its name from its own
  // header.
  const headerId = useId();
  return (
    <article
      className="agent-mail"
      aria-labelledby={headerId}
      data-testid="agent-mail-collab-card"
      data-mail-id={mailId}
      data-mail-kind={mailKind}
      data-tone={tone}
    >
      <header id={headerId} data-agent-mail-header="">
        {fromAgentId ? <MailAuthorChip agentId={fromAgentId} /> : <OutsideSender />}
        <Badge variant={tone} size="2xs" testid="agent-mail-badge" data-mail-tone={tone}>
          <Icon aria-hidden className="size-icon-2xs" />
          {inLocale(badge)}
        </Badge>
      </header>
      <div data-agent-mail-body="">
        <Markdown text={cleanBody} />
      </div>
    </article>
  );
}

function OutsideSender() {
  const inLocale = useInLocale();
  return (
    <span className="agent-mail-author">
      <i aria-hidden>{inLocale({ zh: '外', en: '?' })}</i>
      <b>{inLocale({ zh: '外部来源', en: 'From outside' })}</b>
    </span>
  );
}

function MailAuthorChip({ agentId }: { agentId: string }) {
  const inLocale = useInLocale();
  // Stays the same object while the agent does, so the hook below isn't handed a new reference at
  // each render.
  const ref = useMemo(() => ({ kind: 'agent' as const, id: agentId, href: `agent://${agentId}` }), [agentId]);
  const display = useEntityRefDisplay(ref);
  // Until something is known of the agent the header shows the badge alone. The return has to stay
  // after the hooks, whose order must not change between renders.
  if (!display) return null;
  // A blank space id comes back as undefined, so the default applies to it too.
  const { name, role, avatar, spaceId = LOCAL_SPACE_ID } = describeMailAuthor(agentId, display);
  // With Cmd or Ctrl held the agent opens in a window, otherwise in the side panel. Without a
  // picture the first character of the name stands in; `Array.from` splits by code points, so a
  // simple emoji isn't cut in half.
  return (
    <button
      type="button"
      className="agent-mail-author"
      data-testid="agent-mail-author"
      title={inLocale({ zh: `查看 ${name}`, en: `Show ${name}` })}
      onClick={({ metaKey, ctrlKey }) =>
        openEntityRef(ref, metaKey || ctrlKey ? 'window' : 'sidepanel').catch(toastError)
      }
    >
      {avatar ? (
        <ResourceImage projectId={agentId} spaceId={spaceId} src={avatar} />
      ) : (
        <i aria-hidden>{Array.from(name)[0]}</i>
      )}
      <b>{name}</b>
      {role && <small>{role}</small>}
    </button>
  );
}
