/*
 * Draws a link of a message in the form that suits its address. `MarkdownLink` has
 * `describeLinkTarget` sort the address and passes the result to a chip, a web link, a picture, a
 * resource or a plain anchor. The chips and web links handle clicks themselves and open their
 * target inside the app. A web link starts as a bare anchor and gets its tooltip card only once
 * the pointer or the keyboard reaches it.
 */
import {
  ArrowUpRight,
  Bot,
  ClipboardCheck,
  Globe,
  Link,
  type LucideIcon,
  Network,
  Sparkle,
  Target,
} from 'lucide-react';
import { type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { openWebPage } from '../../browser/open_web_page';
import { toastError } from '../../design/notify';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../design/tooltip';
import type { TriggerProps } from '../../design/trigger_slot';
import { useMessages } from '../../texts/message_formatter';
import { MarkdownMedia } from '../elements/markdown_media';
import { MarkdownResource } from '../elements/resource_renderer';
import { type EntityIconKind, useEntityRefDisplay } from '../entities/entity_titles';
import { openEntityRef } from '../entities/open_entity';
import { openInPreviewHost } from '../entities/preview_host';
import {
  describeLinkTarget,
  goalPreviewTarget,
  type LinkTarget,
  type MarkdownLinkFields,
} from './link_target';
import { openInWindowHint } from './open_in_window_hint';
import { openMail } from './open_mail';
import { describeSkill } from './skill_titles';
import './chips.css';

/**
 * Kinds that aren't listed get the `Network` icon.
 */
const entityIcons: Partial<Record<EntityIconKind, LucideIcon>> = {
  task: ClipboardCheck,
  'execution-task': ClipboardCheck,
  agent: Bot,
};

/**
 * `Extract` narrows the target to a single kind, so each view can use the fields of that kind
 * without testing for them.
 */
interface LinkViewProps<Kind extends LinkTarget['kind']> extends MarkdownLinkFields {
  target: Extract<LinkTarget, { kind: Kind }>;
  children?: ReactNode;
}

function SkillChip({ target: { skillId } }: LinkViewProps<'skill'>) {
  useMessages(); // Skills without a name of their own are named in the user's language.
  const { name, description } = describeSkill(skillId);
  return (
    <span
      className="markdown-chip"
      data-testid="skill-ref-chip"
      data-skill-id={skillId}
      title={description || name}
    >
      <Sparkle aria-hidden />
      <span className="markdown-chip-label">{name}</span>
    </span>
  );
}

function EntityChip({ target: { ref }, href, title, text }: LinkViewProps<'entity'>) {
  useMessages();
  const ownText = text !== ref.id && text !== href ? text : '';
  const named = { ...ref, label: title || ownText };
  const display = useEntityRefDisplay(named);
  // The writer's words come before the title that was looked up, whereas `named` prefers the
  // link's title.
  const label = ownText || display?.title || ref.id;
  const Icon = (display && entityIcons[display.iconKind]) ?? Network;
  const open = (event: MouseEvent) => {
    event.preventDefault();
    // Keeps the click from also reaching handlers of the elements around the chip.
    event.stopPropagation();
    const isWindow = event.metaKey || event.ctrlKey;
    openEntityRef(named, isWindow ? 'window' : 'sidepanel').catch(toastError);
  };
  return (
    <button
      type="button"
      className="markdown-chip"
      data-testid="entity-ref-chip"
      data-ref-kind={ref.kind}
      data-ref-id={ref.id}
      title={`${label}${openInWindowHint()}`}
      onClick={open}
    >
      <Icon aria-hidden />
      <span className="markdown-chip-label">{label}</span>
      <ArrowUpRight aria-hidden />
    </button>
  );
}

function GoalChip({ target, href, title }: LinkViewProps<'goal'>) {
  const open = (event: MouseEvent) => {
    event.preventDefault();
    // The label goes along as the title, since `goalPreviewTarget` gives only the address and the
    // ids.
    openInPreviewHost({ ...goalPreviewTarget(href, target), title: target.label });
  };
  return (
    <button
      type="button"
      className="markdown-chip"
      data-testid="goal-ref-chip"
      data-goal-id={target.goalId}
      title={title || href}
      onClick={open}
    >
      <Target aria-hidden />
      <span className="markdown-chip-label">{target.label}</span>
      <ArrowUpRight aria-hidden />
    </button>
  );
}

function WebLink({ target: { label, host, hasOwnText }, href, title, children }: LinkViewProps<'web'>) {
  const link = useRef<HTMLButtonElement>(null);
  // Once set, this never goes back to null. The card stays with the link until it unmounts, and
  // the swap of elements happens at most once.
  const [noticedBy, setNoticedBy] = useState<'pointer' | 'focus' | null>(null);
  useLayoutEffect(() => {
    // With its card the link is another element, to which that has still to happen.
    if (noticedBy === 'focus') link.current?.focus();
    // React listens at its root, so the event has to bubble to get there. It stands in for the
    // move that the bare link used up, without which the card would wait for the next one.
    if (noticedBy === 'pointer')
      link.current?.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }));
  }, [noticedBy]);
  const open = (event: MouseEvent) => {
    // The `href` stays on the element for the browser's own menu and for copying, but a plain
    // click must not follow it. The page is opened by `openWebPage` only if the preview host
    // declines.
    event.preventDefault();
    if (!openInPreviewHost({ uri: href, title: title || label })) openWebPage(href);
  };
  // Serves for both the bare link and the tooltip's trigger. `type` is left out because on an
  // anchor it would name a media type. The other props are spread first, so the link's own
  // `onClick` and `className` win over those of the trigger.
  const drawLink = ({ type: _, ...props }: TriggerProps) => (
    <a
      {...props}
      className="markdown-web-link"
      data-own-text={hasOwnText || undefined}
      // For copies.
      data-short-address={(!hasOwnText && label !== title.trim()) || undefined}
      data-testid="citation-web-chip"
      href={href}
      dir={hasOwnText ? undefined : 'ltr'}
      target="_blank"
      rel="noopener noreferrer"
      onClick={open}
    >
      {!hasOwnText && <Link aria-hidden />}
      {hasOwnText && children ? children : label}
    </a>
  );
  // A card listens to the whole window, which thousands of links can't all do.
  if (!noticedBy) {
    return drawLink({
      // A held button means a press or a drag is under way, and touch has no hovering, so neither
      // brings the card.
      onPointerMove({ buttons, pointerType }) {
        // At once: a press must not meet the one element and its release the other.
        if (buttons === 0 && pointerType !== 'touch') flushSync(() => setNoticedBy('pointer'));
      },
      // Focus that a mouse click gives usually doesn't match `:focus-visible`, so the element
      // isn't swapped in the middle of a click.
      onFocus({ target }) {
        if (target.matches(':focus-visible')) setNoticedBy('focus');
      },
    });
  }
  return (
    <Tooltip>
      <TooltipTrigger ref={link} child={({ props }) => drawLink(props)} />
      <TooltipContent className="markdown-web-card">
        <Globe aria-hidden />
        <span>
          <b>{title || host}</b>
          {href}
        </span>
      </TooltipContent>
    </Tooltip>
  );
}

interface MarkdownLinkProps extends MarkdownLinkFields {
  /** The drawn content of the link. */
  children?: ReactNode;
}

export function MarkdownLink({ children, ...link }: MarkdownLinkProps) {
  const target = describeLinkTarget(link);
  const { href, title, text } = link;
  switch (target.kind) {
    case 'skill':
      return <SkillChip target={target} {...link} />;
    case 'entity':
      return <EntityChip target={target} {...link} />;
    case 'goal':
      return <GoalChip target={target} {...link} />;
    case 'web':
      // Only this view gets the drawn children, to keep the formatting of the link's own words.
      // The chips show plain labels.
      return (
        <WebLink target={target} {...link}>
          {children}
        </WebLink>
      );
    case 'image':
      return <MarkdownMedia href={target.href} alt={text} title={title} />;
    case 'resource':
      return <MarkdownResource href={target.href} caption={title || text} intent="link" />;
    case 'mail':
      return (
        <a href={href} data-testid="markdown-mailto-link" title={title || href} onClick={openMail}>
          {children || title || href}
        </a>
      );
    case 'anchor':
      // No click handler here: the browser itself jumps to the part of the page.
      return (
        <a href={href} title={title || undefined}>
          {children || title || href}
        </a>
      );
    case 'text':
      // An empty address leaves nothing to open, so the words stay without a link.
      return children || text;
  }
}
