/*
 * Draws the head of an agent's page: face, name, status, models, current post and the tabs of its
 * modules. It keeps no state of its own; the data and the active tab come from the parent, and a
 * chosen tab goes back through the callback. Parts whose data hasn't arrived are left out instead
 * of being shown as empty.
 */
import type { Agent } from '../../shared/api/agent_records';
import { Badge } from '../design/badge';
import { MemberAvatar } from '../groups/member_avatar';
import { ModelLabel } from '../model_choice/model_label';
import { MODULE_TABS, type ModuleTab } from './agent_selection';
import { useAgentsTexts } from './agents_texts';
import { type AgentAppointment, nameOfAgent } from './list/agent_entries';
import { SegmentTabs } from './segment_tabs';

interface AgentHeaderPanelProps {
  agent: Agent;
  spaceId: string;
  /** Null before it is known. */
  status: string | null;
  /** None before the models are read. */
  modelLabel?: string;
  /** None before they are read. */
  appointments: readonly AgentAppointment[] | null;
  /**
   * The parent must hand the new tab back here after onTabChange, or the tabs stay as they were.
   */
  activeTab: ModuleTab;
  onTabChange(tab: ModuleTab): void;
}

export function AgentHeaderPanel({
  agent,
  spaceId,
  status,
  modelLabel,
  appointments,
  activeTab,
  onTabChange,
}: AgentHeaderPanelProps) {
  const texts = useAgentsTexts();
  // Only the first appointment is shown. Null and an empty list both give undefined here, so the
  // markup below looks at the list again: null shows nothing, while an empty list shows the text
  // for no post.
  const post = appointments?.[0];
  // Without references the map is simply empty. If two share an id, the later one wins.
  const references = new Map(agent.roleModelRefs?.map((reference) => [reference.id, reference]));
  // The status badge takes its colour from the post, not from the status text: with a post it is
  // the success variant.
  return (
    <header className="agent-header" data-desktop-drag>
      <MemberAvatar
        agentId={agent.id}
        spaceId={spaceId}
        avatar={agent.avatar}
        name={nameOfAgent(agent)}
        className="agent-header-face"
      />
      <div className="agent-header-name">
        <h1 tabIndex={-1} data-testid="agent-heading">
          {nameOfAgent(agent)}
        </h1>
        {status && (
          <Badge size="2xs" variant={post ? 'success' : 'secondary'}>
            ● {status}
          </Badge>
        )}
        {modelLabel && (
          <Badge size="2xs" variant="secondary" className="min-w-none gap-none whitespace-pre">
            <span>{texts.model}</span>
            <ModelLabel label={modelLabel} />
          </Badge>
        )}
        <div>
          {agent.roleModels?.map((roleModel) => {
            // A role model may have no reference; its own id then serves as both title and label.
            const reference = references.get(roleModel);
            // An id 'r1' with the source 'x' gives 'r1 · x'; a missing source leaves the part
            // after the dot blank.
            const source = reference && `${reference.id} · ${reference.source ?? ''}`;
            return (
              <Badge key={roleModel} size="2xs" variant="secondary" title={source ?? roleModel}>
                {texts.roleModels}
                {reference?.name || roleModel}
              </Badge>
            );
          })}
        </div>
      </div>
      <p className="agent-header-about">
        {post && (
          <span title={post.roleName}>
            {texts.currentPost}
            {post.groupTitle} · <b>{post.roleName}</b>
          </span>
        )}
        {appointments && !post && <span>{texts.noPost}</span>}
        {agent.desiredWork && (
          <span data-testid="agent-expertise-chip" title={agent.desiredWork}>
            {texts.goodAt}
            {agent.desiredWork}
          </span>
        )}
      </p>
      <SegmentTabs
        items={MODULE_TABS.map((id) => ({ id, label: texts[id], testId: `agent-module-tab-${id}` }))}
        active={activeTab}
        ariaLabel={texts.modules}
        onChange={onTabChange}
      />
    </header>
  );
}
