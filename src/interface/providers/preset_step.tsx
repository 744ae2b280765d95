import { useStore } from '@nanostores/react';
import { Check } from 'lucide-react';
import { useState } from 'react';
import { foldText } from '../../shared/folded_text';
import { Button } from '../design/button';
import { SearchField } from '../design/search_field';
import { ProviderIcon } from '../model_choice/provider_icon';
import { appLocale } from '../texts/active_locale';
import { sayManifestText } from '../texts/manifest_words';
import { useMessages } from '../texts/message_formatter';
import {
  PROVIDER_GROUPS,
  type ProviderPreset,
  presetNameOf,
  providerGroupCategory,
} from './provider_presets';
import { useProvidersTexts } from './providers_texts';

interface PresetStepProps {
  presets: readonly ProviderPreset[];
  selectedId: string;
  onPick: (preset: ProviderPreset) => void;
  onCancel: () => void;
}

/** First the kind of provider. */
export function PresetStep({ presets, selectedId, onPick, onCancel }: PresetStepProps) {
  const t = useMessages();
  const texts = useProvidersTexts();
  const [search, setSearch] = useState('');
  const locale = useStore(appLocale);
  const describe = ({ description, id }: ProviderPreset) => sayManifestText(description || id, locale);
  const wanted = foldText(search.trim());
  const matching = presets.filter((preset) => {
    const { name, id, placeholderKey, extensionPackage } = preset;
    const words = [presetNameOf(preset), name, id, describe(preset), placeholderKey, extensionPackage];
    return foldText(words.join(' ')).includes(wanted);
  });
  const groups = PROVIDER_GROUPS.map((group) => ({
    group,
    members: matching.filter((preset) => providerGroupCategory(preset) === group),
  })).filter(({ members }) => members.length > 0);
  // A search that hides the one that was ticked ticks its first find.
  const ticked = matching.find(({ id }) => id === selectedId) ?? groups[0]?.members[0];
  return (
    <div data-testid="provider-preset-step" className="flex min-h-none flex-col gap-card-gap">
      <SearchField
        testid="provider-preset-search"
        aria-label={texts.searchPresetsLabel}
        placeholder={texts.searchPresets}
        value={search}
        onValueChange={setSearch}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          // The Enter that has opened the dialog may still be held down.
          if (event.repeat || !ticked) return;
          onPick(ticked);
        }}
      />
      <section
        aria-label={texts.presets}
        data-testid="provider-preset-list"
        className="-mr-panel flex max-h-dialog-list flex-col gap-panel overflow-y-auto pr-panel"
      >
        {groups.map(({ group, members }) => {
          const { label, hint } = texts.presetGroups[group];
          return (
            <section
              key={group}
              data-testid={`provider-preset-group-${group}`}
              className="flex flex-col gap-item-gap"
            >
              <h3 className="flex items-baseline gap-item-gap font-semibold text-xs">
                {label}
                <span className="font-normal text-muted-foreground">{hint}</span>
              </h3>
              <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,220px),1fr))] gap-item-gap">
                {members.map((preset) => (
                  <button
                    key={preset.id}
                    type="button"
                    data-testid={`model-preset-${preset.id}`}
                    aria-pressed={preset === ticked}
                    onClick={() => onPick(preset)}
                    className="flex items-start gap-item-gap rounded-lg border border-border/shade bg-card p-badge-inset text-left outline-none transition-colors hover:border-accent-border hover:bg-muted/subtle focus-visible:ring-2 focus-visible:ring-ring aria-pressed:border-primary"
                  >
                    <ProviderIcon
                      brand={preset.brandKey}
                      provider={preset.name}
                      id={preset.id}
                      className="mt-micro size-icon-md shrink-0"
                    />
                    <span className="flex min-w-none flex-1 flex-col gap-micro">
                      <span className="flex items-center gap-stack font-medium text-sm">
                        <span className="truncate">{presetNameOf(preset)}</span>
                        {preset === ticked && (
                          <Check aria-hidden className="ml-auto size-icon-xs shrink-0 text-primary" />
                        )}
                      </span>
                      <span className="line-clamp-2 text-muted-foreground text-xs">{describe(preset)}</span>
                      {preset.extensionPackage && (
                        <span className="truncate font-mono text-2xs text-muted-foreground">
                          {preset.extensionPackage}
                        </span>
                      )}
                    </span>
                  </button>
                ))}
              </div>
            </section>
          );
        })}
        {matching.length === 0 && (
          <p className="py-empty-y text-center text-muted-foreground text-sm">{texts.noPreset}</p>
        )}
      </section>
      <footer className="flex items-center justify-between text-muted-foreground text-xs">
        {texts.presetCount(matching.length)}
        <Button variant="outline" size="sm" testid="btn-bind-account-cancel" onClick={onCancel}>
          {t('capabilities.createModal.cancel')}
        </Button>
      </footer>
    </div>
  );
}
