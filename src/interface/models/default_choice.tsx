/*
 * Shows what a category falls back on and lets the user replace it by picking a group or a single
 * model. Everything is derived on each render from the editor's store: the current default, its
 * label, the picker's options and the warning badge. A pick goes back to the editor as
 * `setDefaultGroup` or `setDefaultModel`, and the display changes once the store does. Groups and
 * models share one list, so the ids of the options alone tell them apart.
 */
import { useStore } from '@nanostores/react';
import { ChevronsUpDown } from 'lucide-react';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { ModelLabel } from '../model_choice/model_label';
import { directModelKey } from '../model_choice/model_options';
import { useModelTexts } from '../model_choice/model_texts';
import { useMessages } from '../texts/message_formatter';
import { isMemberAvailable } from './candidate_pool';
import type { CategoryEditor } from './category_editor';
import { groupOptionId, listDefaultOptions, nameGroup } from './model_choices';
import { nameModel } from './model_identity';
import { useModelsTexts } from './models_texts';
import { PickerPopover } from './picker_popover';

interface DefaultChoiceProps {
  editor: CategoryEditor;
  /**
   * Without a connection the button is disabled, but the current default stays readable.
   */
  isConnected: boolean;
}

/** The group or the model that serves the category when nobody chooses. */
export function DefaultChoice({ editor, isConnected }: DefaultChoiceProps) {
  const t = useMessages();
  const texts = useModelsTexts();
  const state = useStore(editor.state);
  // `record` can still be null here; then the label is a dash and the button is disabled.
  const { groups, defaultGroupId, defaultPrimary, record, isLoading } = state;
  const { unavailable } = useModelTexts();
  const options = listDefaultOptions(state, editor.category, texts);
  // A default group counts only while it exists and has members. With an unknown id or an empty
  // group, the code below falls through to `defaultPrimary`.
  const defaultGroup = groups.find(({ id, members }) => id === defaultGroupId && members.length > 0);
  const members = defaultGroup?.members ?? (defaultPrimary ? [defaultPrimary] : []);
  // One available member is enough to keep the badge away: with three members and two unavailable,
  // this is false. With no default at all it is false too, since there is nothing to be missing.
  const isGone = members.length > 0 && !members.some((member) => isMemberAvailable(state, member));
  // The order matters: the group wins over the single model, just as in `describeValue`. If the
  // two differed, the button would name one entry while the list marked another.
  const describe = () => {
    if (!record) return '—';
    if (defaultGroup) return nameGroup(defaultGroup);
    if (!defaultPrimary) return t('settings.space.defaultPrimaryEmpty');
    return `${nameModel(defaultPrimary)} · ${defaultPrimary.wireProtocol}`;
  };
  // Must build ids exactly as `listDefaultOptions` does, or the picker finds no matching option. A
  // group `g1` gives `group:g1`; no default gives undefined.
  const describeValue = () => {
    if (defaultGroup) return groupOptionId(defaultGroup.id);
    if (!defaultPrimary) return undefined;
    const { providerInstanceId, modelId, wireProtocol } = defaultPrimary;
    return directModelKey(providerInstanceId, modelId, wireProtocol);
  };
  // Turns the picked id back into a group or a model. Models are sought among the options because
  // those carry the full identity the editor needs. An id that matches neither changes nothing.
  const pick = (picked: string) => {
    const model = options.direct.find(({ id }) => id === picked);
    const group = groups.find(({ id }) => groupOptionId(id) === picked);
    if (group) editor.setDefaultGroup(group.id);
    else if (model) editor.setDefaultModel(model.identity);
  };
  // Groups come before single models. An empty list also disables the button.
  const all = [...options.groups, ...options.direct];
  return (
    <div data-testid="default-primary-container" className="flex min-w-none items-center gap-card-gap">
      <label
        id="default-primary-label"
        htmlFor="default-primary-select"
        className="shrink-0 font-medium text-sm"
      >
        {t('settings.space.defaultPrimaryLabel')}
      </label>
      <PickerPopover
        align="end"
        options={all}
        value={describeValue()}
        searchPlaceholder={texts.searchDefaults}
        onPick={({ id }) => pick(id)}
        trigger={({ props }) => (
          <Button
            {...props}
            id="default-primary-select"
            aria-labelledby="default-primary-label default-primary-select"
            variant="outline"
            testid="default-primary-select"
            disabled={!isConnected || isLoading || !record || all.length === 0}
            className="min-w-none max-w-field flex-1 justify-between font-normal"
          >
            <ModelLabel label={describe()} />
            {isGone && (
              <Badge variant="warning" size="2xs" className="mr-auto">
                {unavailable}
              </Badge>
            )}
            <ChevronsUpDown aria-hidden className="text-muted-foreground" />
          </Button>
        )}
      />
    </div>
  );
}
