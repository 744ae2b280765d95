/*
 * Lists skills beside the file of the chosen one. Choosing an entry changes the skill's id, which
 * starts a read, and the reader's store then redraws the file.
 */
import { useStore } from '@nanostores/react';
import { type ReactNode, useEffect, useState } from 'react';
import type { CapabilityItem } from '../../providers/capability_item';
import { normalizeCapabilityRef } from '../../providers/capability_refs';
import { useCapabilityTexts } from '../capability_texts';
import { MasterDetail } from '../lists/master_detail';
import { createSpaceSkillReader } from './skill_reader';
import { SkillView } from './skill_view';

const referenceOf = ({ id, extensionPackage }: CapabilityItem) =>
  normalizeCapabilityRef(id, extensionPackage);
const nameOf = (item: CapabilityItem) => referenceOf(item).split(':')[1] || item.id;

/** The skills of the space and the file of the chosen one. */
export function SkillsPanel({ skills, empty }: { skills: readonly CapabilityItem[]; empty: ReactNode }) {
  const texts = useCapabilityTexts();
  // The function itself is passed, so React calls it once and the panel keeps one reader through
  // its redraws.
  const [reader] = useState(createSpaceSkillReader);
  const file = useStore(reader.state);
  const [chosenId, setChosenId] = useState<string>();
  // Before a choice, or once the chosen skill has left the list, the first one is shown. An empty
  // list gives undefined.
  const skill = skills.find(({ id }) => id === chosenId) ?? skills[0];
  const skillId = skill?.id;
  // Serves both the effect and the reload button. It returns nothing, as React would take a
  // returned value for a cleanup.
  const read = () => {
    if (skill) reader.read(skill);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a record that is read anew is still the same skill.
  useEffect(read, [skillId]);
  return (
    <MasterDetail
      testid="skills-master-detail"
      listTestid="skills-sidebar-list"
      listLabel={texts.skillList}
      entryTestidOf={(id) => `skill-list-item-${id}`}
      entries={skills.map((item) => ({ id: item.id, title: nameOf(item), subtitle: referenceOf(item) }))}
      selectedId={skillId}
      onSelect={setChosenId}
      empty={empty}
    >
      {skill && (
        <div data-testid="skill-preview-pane">
          <SkillView {...file} title={nameOf(skill)} resourceId={referenceOf(skill)} onReload={read} />
        </div>
      )}
    </MasterDetail>
  );
}
