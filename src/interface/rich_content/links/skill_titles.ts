import { describeInternalIdentifier, isInternalIdentifier } from '../../messages/names/internal_identifiers';
import { toolDisplayName } from '../../messages/names/tool_names';
import { getCachedCapabilities } from '../../stores/space_catalog_cache';
import { LOCAL_SPACE_ID } from '../../stores/workspace_store';

const withoutScope = (id: string) => id.replace(/^@[^:]*:/, '');

/** How a skill that a message names is called. */
export function describeSkill(skillId: string): { name: string; description: string } {
  const shortId = withoutScope(skillId);
  const skill = getCachedCapabilities(LOCAL_SPACE_ID)?.skills?.find(
    ({ id = '' }) => id === skillId || withoutScope(id) === shortId,
  );
  const description = skill?.description ?? '';
  const title = skill?.name?.trim() ?? '';
  if (title && !isInternalIdentifier(title)) return { name: title, description };
  const described = isInternalIdentifier(skillId) ? describeInternalIdentifier(skillId) : '';
  // The phrase for a tool that nobody knows says less than the id.
  const isTelling = described !== '' && described !== toolDisplayName('');
  return { name: isTelling ? described : shortId, description };
}
