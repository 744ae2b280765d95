/*
 * Checks a group's name and gives the message for the first rule it breaks.
 */
import type { MessageKey } from '../texts/message_keys';
import type { EditableModelGroup } from './model_groups';

/**
 * No inner spaces: `my group` fails, `my-group` passes.
 */
const VALID_NAME = /^[\w\-\u4e00-\u9fa5]{1,32}$/;

/** The reason why a group can't have this name, if there is one. */
export function validateGroupName(
  name: string,
  groupId: string,
  groups: readonly EditableModelGroup[],
): MessageKey | null {
  const trimmed = name.trim();
  if (trimmed === '') return 'settings.space.groupNameRequired';
  if (!VALID_NAME.test(trimmed)) return 'settings.space.groupNameInvalid';
  // The group itself is skipped so it can keep its name; `Fast` and `fast` collide.
  const isTaken = groups.some(
    (group) => group.id !== groupId && group.name.trim().toLowerCase() === trimmed.toLowerCase(),
  );
  return isTaken ? 'settings.space.groupNameDuplicate' : null;
}
