import { useStore } from '@nanostores/react';
import { ArrowLeft, LoaderCircle } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { completeAddress, isServiceAddress } from '../../shared/addresses';
import { getProviderDetails, importLocalCodexAuth, upsertCustomProvider } from '../data/provider_operations';
import { requireSuccess } from '../data/require_success';
import { Button } from '../design/button';
import { DialogFooter } from '../design/dialog';
import { FormField, FormStack } from '../design/form_field';
import { Input } from '../design/input';
import { formatErrorMessage, notify } from '../design/notify';
import { appLocale } from '../texts/active_locale';
import { sayManifestText } from '../texts/manifest_words';
import { useMessages } from '../texts/message_formatter';
import type { CapabilityItem } from './capability_item';
import {
  buildNewProvider,
  describeNewProvider,
  type NewProviderForm as NewProviderFields,
} from './new_provider';
import type { ProviderPreset } from './provider_presets';
import { useProvidersTexts } from './providers_texts';

interface NewProviderFormProps {
  preset: ProviderPreset;
  form: NewProviderFields;
  onChange: (changes: Partial<NewProviderFields>) => void;
  isSaving: boolean;
  onSaving: (isSaving: boolean) => void;
  onBack: () => void;
  onCreated: (item: CapabilityItem) => Promise<void> | void;
}

/** Then its name, its first account and the way to it. What is typed lives only as long as the dialog. */
export function NewProviderForm({
  preset,
  form,
  onChange: change,
  isSaving,
  onSaving,
  onBack,
  onCreated,
}: NewProviderFormProps) {
  const t = useMessages();
  const texts = useProvidersTexts();
  const locale = useStore(appLocale);
  const [isImporting, setImporting] = useState(false);
  const [errorText, setErrorText] = useState('');
  const [fieldErrors, setFieldErrors] = useState<{ name?: string; address?: string }>({});
  const edit = (changes: Partial<typeof form>) => {
    setFieldErrors({});
    change(changes);
  };
  /** Saved already, though what followed has failed. */
  const [createdName, setCreatedName] = useState('');
  const isCodex = [preset.id, preset.brandKey].some((key) => key.toLowerCase() === 'codex');

  const save = async () => {
    const name = form.groupName.trim();
    setErrorText('');
    setFieldErrors({});
    if (name === '') return setFieldErrors({ name: texts.groupNameRequired });
    if (!isServiceAddress(completeAddress(form.baseUrl)))
      return setFieldErrors({ address: texts.addressUnreadable });
    onSaving(true);
    try {
      // To save under a name that is taken would replace the accounts of the other provider.
      const taken = (await getProviderDetails()).find(
        (provider) => provider.name.toLowerCase() === name.toLowerCase(),
      );
      if (taken && taken.name !== createdName) {
        setFieldErrors({ name: texts.groupNameTaken(taken.name) });
        return;
      }
      const answer = await upsertCustomProvider(buildNewProvider(form, preset));
      requireSuccess(answer, texts.providerUnsaved);
      setCreatedName(name);
      await onCreated(describeNewProvider(form, preset));
      notify.success(texts.providerSaved(name));
    } catch (failure) {
      setErrorText(formatErrorMessage(failure));
    } finally {
      onSaving(false);
    }
  };

  const importCodex = async () => {
    setErrorText('');
    setImporting(true);
    try {
      const imported = await importLocalCodexAuth();
      requireSuccess(imported, texts.importFailed);
      const { key, alias, accountId } = imported;
      if (key) {
        change({
          apiKey: key,
          ...(alias && { accountAlias: alias }),
          ...(accountId && form.groupName.trim() === '' && { groupName: accountId }),
        });
      }
      notify.success(key ? texts.codexRead : texts.codexStored);
    } catch (failure) {
      setErrorText(formatErrorMessage(failure));
    } finally {
      setImporting(false);
    }
  };

  return (
    <form
      id="provider-account-form"
      aria-busy={isSaving}
      onSubmit={(event: FormEvent) => {
        event.preventDefault();
        if (!isSaving) save();
      }}
      className="flex flex-col gap-form"
    >
      <button
        type="button"
        data-testid="btn-back-to-presets"
        onClick={onBack}
        className="flex items-center gap-stack self-start rounded-md text-muted-foreground text-xs outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
      >
        <ArrowLeft aria-hidden className="size-icon-2xs" />
        {texts.backToPresets}
        <span className="font-mono">{preset.id}</span>
      </button>
      <fieldset disabled={isSaving} className="min-w-none">
        <FormStack>
          <FormField label={texts.groupName} hint={texts.groupNameHint} error={fieldErrors.name} isRequired>
            <Input
              required
              autoFocus
              testid="input-bind-account-alias"
              placeholder={texts.groupNamePlaceholder}
              value={form.groupName}
              onValueChange={(groupName) => edit({ groupName })}
            />
          </FormField>
          <FormField isRequired label={texts.accountAlias} hint={texts.accountAliasHint}>
            <Input
              testid="input-provider-account-alias"
              placeholder={texts.accountAliasPlaceholder}
              value={form.accountAlias}
              onValueChange={(accountAlias) => change({ accountAlias })}
            />
          </FormField>
          {preset.fixedBaseUrl ? (
            <p
              data-testid="provider-fixed-endpoint-note"
              className="rounded-lg bg-muted/subtle p-card-compact text-muted-foreground text-xs"
            >
              {texts.fixedEndpoint(preset.extensionPackage || texts.currentDriver, preset.defaultBaseUrl)}
            </p>
          ) : (
            <FormField
              isRequired={preset.defaultBaseUrl === ''}
              label={t('capabilities.createModal.baseUrlLabel')}
              hint={t('capabilities.createModal.baseUrlHint')}
              error={fieldErrors.address}
            >
              <Input
                required={preset.defaultBaseUrl === ''}
                testid="input-bind-account-base-url"
                placeholder="https://api.example.com/v1"
                spellCheck={false}
                className="font-mono"
                value={form.baseUrl}
                onValueChange={(baseUrl) => edit({ baseUrl })}
              />
            </FormField>
          )}
          <FormField label={t('capabilities.createModal.apiKeyLabel')}>
            <Input
              type="password"
              autoComplete="new-password"
              testid="input-bind-account-token"
              placeholder={
                sayManifestText(preset.placeholderKey, locale) ||
                t('capabilities.createModal.apiKeyPlaceholder')
              }
              className="font-mono"
              value={form.apiKey}
              onValueChange={(apiKey) => change({ apiKey })}
            />
          </FormField>
        </FormStack>
      </fieldset>
      {isCodex && (
        <Button
          variant="outline"
          size="sm"
          testid="btn-import-codex-auth"
          className="self-start"
          disabled={isImporting || isSaving}
          onClick={importCodex}
        >
          {isImporting && <LoaderCircle aria-hidden className="animate-spin" />}
          {texts.importCodexKey}
        </Button>
      )}
      {errorText && (
        <p
          role="alert"
          data-testid="provider-save-error"
          className="select-text break-words text-destructive-text text-sm"
        >
          {errorText}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={isSaving} onClick={onBack}>
          {t('capabilities.createModal.cancel')}
        </Button>
        <Button type="submit" testid="btn-save-provider-account" disabled={isSaving}>
          {isSaving ? texts.saving : texts.saveProvider}
        </Button>
      </DialogFooter>
    </form>
  );
}
