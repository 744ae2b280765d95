/*
 * Holds the instruction text of a job in a text area whose value belongs to the parent, and offers
 * completions while an "@" or "#" word is typed. One menus object lives as long as the field: it
 * reads the text through a ref, writes through onValueChange and publishes its open menu in a
 * store that drives the popover. Typed text goes to the parent and then to the menus, while keys
 * go to the menus first and reach the text area only if no menu takes them.
 */
import { useStore } from '@nanostores/react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { LongTextarea } from '../../composer/draft/long_textarea';
import { isComposingKey } from '../../composer/draft/text_fields';
import { ComposerMenu, menuOptionId } from '../../composer/menus/composer_menu';
import { createComposerMenus } from '../../composer/menus/composer_menus';
import { getSpaceCapabilities } from '../../data/capability_operations';
import { listProjectFiles } from '../../data/resource_operations';
import { Button } from '../../design/button';
import { RequiredStar } from '../../design/form_field';
import { Popover, PopoverAnchor } from '../../design/popover';
import { getCachedCapabilities } from '../../stores/space_catalog_cache';
import { LOCAL_SPACE_ID } from '../../stores/workspace_store';
import { useScheduleTexts } from './schedule_texts';

interface InstructionFieldProps {
  teamId: string;
  spaceId: string | null;
  value: string;
  onValueChange(text: string): void;
}

/** The job's instruction for the lead, with files of the group behind "@" and skills of the space behind "#". */
export function InstructionField({ teamId, spaceId, value, onValueChange }: InstructionFieldProps) {
  const texts = useScheduleTexts();
  const menuId = useId();
  const field = useRef<HTMLElement>(null);
  // The menus are made once, so they read the text and the callback from this ref, which each
  // render refreshes. Captured directly, both would stay those of the first render.
  const latest = useRef({ value, onValueChange });
  latest.current = { value, onValueChange };

  // The initialiser's result is kept while the field is mounted, so teamId and spaceId are taken
  // from the first render.
  const [menus] = useState(() => {
    const space = spaceId ?? LOCAL_SPACE_ID;
    return createComposerMenus({
      getText: () => latest.current.value,
      setText(text) {
        latest.current.onValueChange(text);
        // The new text is handed over, as latest.current keeps the old one until the parent has
        // rendered again. The constant menus is still unset while createComposerMenus runs, so
        // setText may be called only afterwards.
        menus.followText(text, false);
        field.current?.focus();
      },
      // This field has no commands to offer, hence the empty list and the runner that does
      // nothing.
      getCommands: () => [],
      runCommand: () => {},
      getProjectFiles: () => [],
      searchFiles: (query) => listProjectFiles({ projectId: teamId, query }),
      addFileReference: () => false,
      getKnownSkills: () => getCachedCapabilities(space)?.skills,
      // A space without a snapshot counts as one without skills.
      loadSkills: async () => (await getSpaceCapabilities({ spaceId: space })).snapshot?.skills ?? [],
      pressEnter: () => latest.current.onValueChange(`${latest.current.value}\n`),
    });
  });
  // As menus keeps its identity, this cleanup runs when the field goes away.
  useEffect(() => menus.stop, [menus]);
  const menu = useStore(menus.open);

  function pressKey(event: KeyboardEvent) {
    // Nothing here needs Tab for itself, as the chat's field does.
    const key = event.key === 'Tab' && !event.shiftKey ? 'Enter' : event.key;
    // While an input method is composing, the key belongs to it and the menus are not even asked.
    // A key they decline keeps its usual effect, so Enter then starts a new line.
    if (isComposingKey(event.nativeEvent) || !menus.pressKey(key)) return;
    event.preventDefault();
    // A key the menu has used must not also act on what surrounds the field.
    event.stopPropagation();
  }
  return (
    <div className="flex flex-col gap-item-gap">
      <div className="flex items-center gap-stack">
        <label htmlFor={`${menuId}-field`} className="mr-auto font-medium text-sm">
          {texts.prompt}
          <RequiredStar />
        </label>
        <Button
          variant="ghost"
          size="xs"
          testid="schedule-trigger-file-btn"
          onClick={() => menus.startWord('@')}
        >
          {texts.addFile}
        </Button>
        <Button
          variant="ghost"
          size="xs"
          testid="schedule-trigger-skill-btn"
          onClick={() => menus.startWord('#')}
        >
          {texts.addSkill}
        </Button>
      </div>
      <Popover open={menu !== null} onOpenChange={(isOpen) => isOpen || menus.pressKey('Escape')}>
        <PopoverAnchor>
          <LongTextarea
            aria-label={texts.prompt}
            ref={(element) => {
              field.current = element;
            }}
            id={`${menuId}-field`}
            rows={3}
            className="max-h-tool-output"
            placeholder={texts.promptPlaceholder}
            aria-controls={menu ? menuId : undefined}
            aria-activedescendant={menu?.items.length ? menuOptionId(menuId, menu.highlight) : undefined}
            value={value}
            onValueChange={(text) => {
              onValueChange(text);
              menus.followText(text, false);
            }}
            onKeyDown={pressKey}
          />
        </PopoverAnchor>
        <ComposerMenu
          menus={menus}
          id={menuId}
          names={{
            file: { testId: 'schedule-file-mention-menu', label: texts.files, empty: texts.noFiles },
            skill: { testId: 'schedule-skill-reference-menu', label: texts.skills, empty: texts.noSkills },
          }}
        />
      </Popover>
    </div>
  );
}
