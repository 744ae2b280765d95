/*
 * Declares a model by hand and writes it straight to the provider's stored catalog, without
 * waiting for a save of the surrounding page. Adding reads the stored models afresh, merges the
 * new one in, saves and verifies the result, announces the change and then tells the parent. The
 * same function serves the button and the hook for unfinished entries, which is why it answers
 * with a boolean.
 */
import { useState } from 'react';
import { MODEL_CATEGORIES, type ModelCategory } from '../../shared/api/model_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { getProviderDetails, upsertCustomProvider } from '../data/provider_operations';
import { Button } from '../design/button';
import { FormField } from '../design/form_field';
import { Input } from '../design/input';
import { formatErrorMessage } from '../design/notify';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';
import { announceProviderModels } from '../stores/provider_models_event';
import { addManualModel, isListedModel, saveProviderCatalog, withStoredModels } from './model_catalog';
import { useProvidersTexts } from './providers_texts';
import { useUnfinishedEntry } from './unfinished_entries';

interface ManualModelFormProps {
  provider: ProviderRecord;
  protocols: readonly string[];
  onAdded: (modelId: string) => Promise<void> | void;
}

/** For models that no service lists. */
export function ManualModelForm({ provider, protocols, onAdded }: ManualModelFormProps) {
  const texts = useProvidersTexts();
  const [modelId, setModelId] = useState('');
  const [category, setCategory] = useState<ModelCategory>('text');
  // Empty stands for the provider's first protocol, which the placeholder shows.
  const [protocol, setProtocol] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [errorText, setErrorText] = useState('');
  const [firstProtocol] = protocols;

  // Built on each render from the trimmed fields. With the protocols "a" and "b" and a blank field
  // it takes "a"; with no protocols it stays empty, and adding then fails with a message.
  const model = { modelId: modelId.trim(), category, protocol: protocol.trim() || firstProtocol || '' };

  // Turns a failure into a message and false instead of rejecting, so a caller has to look at the
  // answer.
  const add = async (): Promise<boolean> => {
    setErrorText('');
    setSaving(true);
    try {
      const client = { upsertCustomProvider, getProviderDetails };
      // Starts from the stored models, since the provider passed in may be older and the save
      // sends the catalog whole. An empty id, a missing protocol or a model that is listed already
      // throws here, before anything is written.
      const catalog = addManualModel(await withStoredModels(client, provider), model);
      // Narrows the check after saving to the entries of this id. Without it the whole catalog
      // would be compared, and a difference in some other model would make this one count as
      // unsaved.
      const added = catalog.modelObjects.filter(({ id }) => id === model.modelId);
      await saveProviderCatalog(client, provider.name, catalog, added);
      // Cleared after the save, so a refused model can be corrected and sent again. Category and
      // protocol stay for the next one.
      setModelId('');
      announceProviderModels(provider.name);
      // Awaited, so that the button stays disabled until the parent has finished its part.
      await onAdded(model.modelId);
      return true;
    } catch (failure) {
      setErrorText(formatErrorMessage(failure, texts.modelUnsaved));
      return false;
    } finally {
      setSaving(false);
    }
  };

  // An id alone doesn't make an entry unfinished: it counts while the provider lacks that id with
  // this protocol and category. A known id under a second protocol therefore still counts.
  useUnfinishedEntry({ isFilled: model.modelId !== '' && !isListedModel(provider, model), add });

  return (
    <div
      data-testid="provider-manual-model"
      className="flex flex-col gap-card-gap rounded-lg border border-border-subtle bg-muted/subtle p-card-compact"
    >
      <div>
        <h4 className="font-medium text-sm">{texts.manualTitle}</h4>
        <p className="text-muted-foreground text-xs">{texts.manualHint}</p>
      </div>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(160px,1fr))] gap-card-gap">
        <FormField label={texts.modelId}>
          <Input
            size="xs"
            testid="manual-model-id"
            placeholder={texts.modelIdPlaceholder}
            spellCheck={false}
            value={modelId}
            onValueChange={setModelId}
          />
        </FormField>
        <FormField label={texts.category}>
          <Select
            value={category}
            onValueChange={(value) =>
              setCategory(MODEL_CATEGORIES.find((known) => known === value) ?? 'text')
            }
          >
            <SelectTrigger size="sm" testid="manual-model-category" />
            <SelectContent>
              {MODEL_CATEGORIES.map((id) => (
                <SelectItem key={id} value={id}>
                  {texts.categoryNames[id]}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </FormField>
        <FormField label={texts.protocol}>
          <Input
            size="xs"
            testid="manual-model-protocol"
            placeholder={firstProtocol ?? texts.protocolExample}
            spellCheck={false}
            value={protocol}
            onValueChange={setProtocol}
          />
        </FormField>
      </div>
      {errorText && (
        <p
          role="alert"
          data-testid="manual-model-error"
          className="select-text text-destructive-text text-xs"
        >
          {errorText}
        </p>
      )}
      <Button
        variant="outline"
        size="sm"
        testid="manual-model-add"
        className="self-start"
        disabled={isSaving}
        onClick={add}
      >
        {isSaving ? texts.saving : texts.addModel}
      </Button>
    </div>
  );
}
