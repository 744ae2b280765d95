/*
 * Draws an agent's settings from its stored profile as a column of cards. Two of them can change
 * it: the model card and the iteration card hand saveAgentProfile a callback that returns the
 * fields to change, while what they show is read from the profiles store. No agent id goes with
 * those calls, so it is the workspace that settles whose profile is meant. The reference cards
 * only display, with describeReference giving each id its words.
 */
import { useStore } from '@nanostores/react';
import { Check, LoaderCircle, Save, X } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { type Agent, MODEL_GROUP_PREFIX } from '../../../shared/api/agent_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { Card, CardContent, CardHeader, CardHeading } from '../../design/card';
import { ResourceImage } from '../../resources/images/resource_image';
import { useUnsavedText } from '../../stores/unsaved_texts';
import { useAgentsTexts } from '../agents_texts';
import type { AgentsWorkspace } from '../agents_workspace';
import { DEFAULT_MODEL_OPTION, listAgentModelOptions } from '../profile/agent_model_options';
import { agentModels } from '../profile/agent_models';
import type { SaveState } from '../profile/agent_profiles';
import { describeReference } from './agent_references';
import { ModelGroupSelect } from './model_group_select';
import { useSettingsTexts } from './settings_texts';
import './agent_settings.css';

interface PanelProps {
  workspace: AgentsWorkspace;
  agentId: string;
}

/** An agent's model, and the skills, tools and role models that it has chosen. */
export function AgentSettingsPanel({ workspace, agentId }: PanelProps) {
  const texts = useSettingsTexts();
  const agent = useStore(workspace.profiles.profiles).get(agentId);
  // An agent that the profiles store doesn't hold draws nothing. The hooks stand above this
  // return, since React needs the same ones on each render.
  if (!agent) return null;
  const { skills = [], tools = [], skillRefs = [], toolRefs = [], roleModelRefs = [], peerTags = [] } = agent;
  return (
    <div className="agent-settings">
      <div>
        <ModelCard workspace={workspace} agent={agent} />
        <IterationCard key={agentId} workspace={workspace} agent={agent} />
        <SettingsCard title={texts.peerTags}>
          {peerTags.length === 0 && <p className="agent-settings-hint">{texts.noPeerTags}</p>}
          <ul className="agent-chips">
            {peerTags.map(({ tag, fromName = '', fromAvatar }) => (
              <li key={`${tag}:${fromName}`}>
                <ResourceImage
                  projectId={agentId}
                  spaceId={workspace.spaceId}
                  src={fromAvatar}
                  alt={fromName}
                />
                <b>{tag}</b> ← {fromName}
              </li>
            ))}
          </ul>
        </SettingsCard>
        <ReferenceCard
          kind="skill"
          title={texts.skills}
          hint={texts.skillsHint}
          ids={skills}
          references={skillRefs}
        />
        <ReferenceCard
          kind="tool"
          title={texts.tools}
          hint={texts.toolsHint}
          ids={tools}
          references={toolRefs}
        />
        <ReferenceCard
          kind="roleModel"
          title={texts.roleModels}
          hint={texts.roleModelsHint}
          ids={roleModelRefs.map(({ id }) => id)}
          references={roleModelRefs}
        />
      </div>
    </div>
  );
}

interface SettingsCardProps {
  title: string;
  hint?: string;
  action?: ReactNode;
  children: ReactNode;
}

function SettingsCard({ title, hint, action, children }: SettingsCardProps) {
  return (
    <Card>
      <CardHeader>
        <div>
          <CardHeading>{title}</CardHeading>
          {hint && <p className="agent-settings-hint">{hint}</p>}
        </div>
        {action}
      </CardHeader>
      <CardContent className="px-card-compact pb-card-compact">{children}</CardContent>
    </Card>
  );
}

interface CardProps {
  workspace: AgentsWorkspace;
  agent: Agent;
}

function ModelCard({ workspace, agent }: CardProps) {
  const texts = useSettingsTexts();
  const agentsTexts = useAgentsTexts();
  // An empty model means the default, which the list knows as DEFAULT_MODEL_OPTION. The value is
  // translated on the way in and back on the way out: picking the default saves '', and so does
  // taking the choice back, as onChange then gets undefined and its parameter falls to ''.
  const { model = '' } = agent;
  const options = listAgentModelOptions(useStore(agentModels), model, agentsTexts);
  const saveState = useStore(workspace.profiles.saveStates)[agent.id];
  // The button saves with a callback that changes no field; a choice in the list is saved at once
  // and does not wait for it.
  return (
    <SettingsCard
      title={texts.model}
      action={<SaveButton saveState={saveState} onSave={() => workspace.saveAgentProfile(() => ({}))} />}
    >
      <ModelGroupSelect
        options={options}
        value={model || DEFAULT_MODEL_OPTION}
        onChange={(id = '') =>
          workspace.saveAgentProfile(() => ({ model: id === DEFAULT_MODEL_OPTION ? '' : id }))
        }
      />
      {model.startsWith(MODEL_GROUP_PREFIX) && (
        <p className="agent-settings-hint">{options.find(({ id }) => id === model)?.detail}</p>
      )}
    </SettingsCard>
  );
}

function SaveButton({ saveState, onSave }: { saveState?: SaveState; onSave(): void }) {
  const texts = useSettingsTexts();
  const isSaving = saveState === 'saving';
  const isSaved = saveState === 'saved';
  // Saving goes before saved, and a state that is neither, undefined included, shows as ready to
  // save. The same order picks the text below, so icon and words agree.
  const Icon = isSaving ? LoaderCircle : isSaved ? Check : Save;
  return (
    <Button variant="outline" size="sm" testid="agent-settings-save-btn" disabled={isSaving} onClick={onSave}>
      <Icon aria-hidden className={isSaving ? 'animate-spin' : undefined} />
      {isSaving ? texts.saving : isSaved ? texts.saved : texts.save}
      {isSaved && (
        <span className="sr-only" role="status">
          {texts.profileSaved}
        </span>
      )}
    </Button>
  );
}

function IterationCard({ workspace, agent }: CardProps) {
  const texts = useSettingsTexts();
  // Kept under a key with the agent's id, so a name half typed for one agent does not turn up in
  // the field of another.
  const [added, setAdded] = useUnsavedText(`role_model:${agent.id}`, '');
  const { roleModels = [], roleModelRefs = [] } = agent;
  const addRoleModel = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms its text, so it must not add a
    // half-written name.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // Spaces around a name are cut, and a name of spaces alone is ignored, with the field left as
    // it is.
    const name = added.trim();
    if (name === '') return;
    // The list is built from the profile passed to the callback, not from the one drawn here, so
    // it doesn't rest on what this render saw.
    workspace.saveAgentProfile((current) => ({ roleModels: [...(current.roleModels ?? []), name] }));
    setAdded('');
  };
  // Drops each entry equal to the name, so a role model listed twice goes at one click. A profile
  // without a list stays without one.
  const removeRoleModel = (name: string) =>
    workspace.saveAgentProfile((current) => ({
      roleModels: current.roleModels?.filter((roleModel) => roleModel !== name),
    }));
  return (
    <SettingsCard title={texts.iteration}>
      <ul className="agent-chips">
        {[...new Set(roleModels)].map((roleModel) => {
          // An entry is looked up as an id. One typed by hand may match no reference and is then
          // shown as it was entered.
          const reference = roleModelRefs.find(({ id }) => id === roleModel);
          return (
            <li key={roleModel} title={reference ? `${reference.id} · ${reference.source ?? ''}` : roleModel}>
              {reference?.name || roleModel}
              {roleModels.length > 1 && (
                <button
                  type="button"
                  aria-label={texts.removeRoleModel(roleModel)}
                  onClick={() => removeRoleModel(roleModel)}
                >
                  <X aria-hidden />
                </button>
              )}
            </li>
          );
        })}
        <li className="agent-chip-field">
          <input
            aria-label={texts.addRoleModel}
            placeholder={texts.addRoleModel}
            value={added}
            onChange={(event) => setAdded(event.target.value)}
            onKeyDown={addRoleModel}
          />
        </li>
      </ul>
      <dl className="agent-profile">
        <div>
          <dt>{texts.name}</dt>
          <dd>
            <b>{agent.name || '—'}</b>
          </dd>
        </div>
        <div>
          <dt>{texts.signature}</dt>
          <dd>{agent.signature || '—'}</dd>
        </div>
        <div data-wide>
          <dt>{texts.desiredWork}</dt>
          <dd>{agent.desiredWork || '—'}</dd>
        </div>
        <div data-wide>
          <dt>{texts.systemPrompt}</dt>
          <dd>{agent.systemPrompt || '—'}</dd>
        </div>
      </dl>
    </SettingsCard>
  );
}

interface ReferenceCardProps {
  kind: 'skill' | 'tool' | 'roleModel';
  title: string;
  hint: string;
  ids: readonly string[];
  references: Parameters<typeof describeReference>[2];
}

/**
 * For role models the ids come from the references themselves, so there an id is broken only if
 * its record lacks a name or source or bears another kind.
 */
function ReferenceCard({ kind, title, hint, ids, references }: ReferenceCardProps) {
  const texts = useSettingsTexts();
  // Repeated ids are shown once, at their first place: a, b, a gives a, b. The list below uses the
  // id as its key, which has to be unique.
  const shown = [...new Set(ids)].map((id) => describeReference(id, kind, references, texts));
  return (
    <SettingsCard title={title} hint={hint}>
      {shown.length === 0 && <p className="agent-settings-hint">{texts.none(title)}</p>}
      <ul className="agent-references">
        {shown.map(({ id, label, value, note, isBroken }) => (
          <li key={id}>
            <b>{label}</b>
            {isBroken && (
              <Badge size="2xs" variant="warning">
                {value}
              </Badge>
            )}
            {!isBroken && <span>{value}</span>}
            <small>{note}</small>
          </li>
        ))}
      </ul>
    </SettingsCard>
  );
}
