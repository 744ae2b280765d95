/*
 * Shows a group's name as a button that gives way to a text field while the parent says so. The
 * field keeps its draft to itself and reports through onDone how the edit ended; closing it is up
 * to the parent.
 */
import { type KeyboardEvent, useState } from 'react';
import { useUnsavedWork } from '../../design/use_unsaved_work';
import type { AgentGroup } from '../../stores/agent_groups';
import { useAgentsTexts } from '../agents_texts';

/**
 * The button's test id, by which the panel also hands it the focus.
 */
export const nameButtonOf = ({ id }: AgentGroup): string => `agent-folder-name-${id}`;

interface GroupNameProps {
  group: AgentGroup;
  isEditing: boolean;
  onEdit(): void;
  /** With the new name, without one when it stays as it is, with null when the user has given it up. */
  onDone(name?: string | null): void;
}

export function GroupName({ group, isEditing, onEdit, onDone }: GroupNameProps) {
  const texts = useAgentsTexts();
  if (isEditing) return <NameField name={group.name} onDone={onDone} />;
  return (
    <button
      type="button"
      data-testid={nameButtonOf(group)}
      className="agent-group-name"
      title={texts.renameGroup}
      onClick={onEdit}
    >
      {group.name}
    </button>
  );
}

function NameField({ name, onDone }: Pick<GroupNameProps, 'onDone'> & { name: string }) {
  const texts = useAgentsTexts();
  // The field is mounted anew for each edit, so the draft starts from the current name.
  const [text, setText] = useState(name);
  useUnsavedWork({ getName: () => texts.groupNameLabel, hasChanges: () => text.trim() !== name });
  // With the name 'Team', a draft of ' Crew ' gives 'Crew', while 'Team ' and a blank one give
  // undefined. Leaving the field commits as well.
  const commit = () => onDone(text.trim() && text.trim() !== name ? text.trim() : undefined);
  const pressKey = (event: KeyboardEvent) => {
    // While an input method composes, Enter and Escape belong to it and must not end the edit.
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Enter') commit();
    else onDone(null);
  };
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to write here
      autoFocus
      className="agent-group-name"
      aria-label={texts.groupNameLabel}
      value={text}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      onKeyDown={pressKey}
      onBlur={commit}
    />
  );
}
