/*
 * Offers two ways to add an account: a draft with alias and key, or an import of a local Codex
 * sign-in. A draft is checked, trimmed and passed to the parent as part of a new account list;
 * nothing is saved here. An import either yields a key, which joins the list in the same way, or
 * none, and then the parent is merely told. The draft's text and the import's progress and error
 * are kept here.
 */
import { LoaderCircle, Plus } from 'lucide-react';
import { useState } from 'react';
import type { ProviderAccountInput } from '../../shared/api/provider_records';
import { importLocalCodexAuth } from '../data/provider_operations';
import { requireSuccess } from '../data/require_success';
import { Button } from '../design/button';
import { Input } from '../design/input';
import { formatErrorMessage, notify } from '../design/notify';
import { addImportedAccount, addKeyAccount } from './provider_accounts';
import { useProvidersTexts } from './providers_texts';
import { useUnfinishedEntry } from './unfinished_entries';

interface NewAccountFormProps {
  /**
   * Not changed here; both ways of adding derive a new list from it.
   */
  accounts: readonly ProviderAccountInput[];
  /** The daemon's machine may have a sign-in of this service. */
  isCodex: boolean;
  onAccountsChange: (accounts: ProviderAccountInput[]) => void;
  /**
   * Called after an import that brings no key, when the list itself stays as it is.
   */
  onImported?: () => Promise<void> | void;
}

/** Adds an account by its key, or the sign-in that is found on this computer. */
export function NewAccountForm({ accounts, isCodex, onAccountsChange, onImported }: NewAccountFormProps) {
  const texts = useProvidersTexts();
  const [isOpen, setOpen] = useState(false);
  const [alias, setAlias] = useState('');
  const [key, setKey] = useState('');
  // Blocks a second import while one runs; opening the draft remains possible.
  const [isImporting, setImporting] = useState(false);
  const [importError, setImportError] = useState('');

  // Answers whether the draft was taken. After a refusal the fields stay open with their text, so
  // it can be completed.
  const add = (): boolean => {
    // Holds the first message that applies, or false when both fields are filled. An empty alias
    // is reported before an empty key, so with both missing the user reads about the alias.
    const missing = alias.trim() === '' ? texts.aliasRequired : key.trim() === '' && texts.keyRequired;
    if (missing) {
      notify.error(missing);
      return false;
    }
    // The checks above ignore surrounding spaces, and so does what is added: " work " becomes
    // "work".
    onAccountsChange(addKeyAccount(accounts, alias.trim(), key.trim()));
    setAlias('');
    setKey('');
    setOpen(false);
    return true;
  };
  // Text left in a cancelled draft doesn't count, because the draft is closed. In an open one
  // either field is enough: an alias without a key counts as filled, and adding it then fails with
  // the message about the key. Spaces alone count as nothing.
  useUnfinishedEntry({ isFilled: isOpen && `${alias}${key}`.trim() !== '', add });

  // Clears the error of the last attempt first, so an old message doesn't stand beside a new try.
  const importCodex = async () => {
    setImportError('');
    setImporting(true);
    try {
      const imported = await importLocalCodexAuth();
      // Throws on a refused import, which skips the list and the success notice and ends in the
      // error text below.
      requireSuccess(imported, texts.importFailed);
      // A key means that the account has to be listed by the parent like one typed by hand.
      if (imported.key) onAccountsChange(addImportedAccount(accounts, imported));
      else await onImported?.(); // The daemon keeps the sign-in itself.
      notify.success(texts.importedCodex);
    } catch (failure) {
      setImportError(formatErrorMessage(failure));
    } finally {
      // Runs after success and failure alike; otherwise a failed import would leave the button
      // disabled.
      setImporting(false);
    }
  };

  return (
    <div className="flex flex-col gap-item-gap">
      {isOpen ? (
        <div data-testid="provider-account-draft" className="flex flex-wrap items-center gap-item-gap">
          <Input
            size="xs"
            testid="input-new-account-alias"
            aria-label={texts.newAlias}
            placeholder={texts.aliasPlaceholder}
            className="w-preset flex-1"
            value={alias}
            onValueChange={setAlias}
          />
          <Input
            size="xs"
            type="password"
            autoComplete="new-password"
            testid="input-new-account-key"
            aria-label={texts.newKey}
            placeholder="API Key / Token"
            className="w-preset flex-1"
            value={key}
            onValueChange={setKey}
          />
          <Button size="sm" testid="btn-confirm-add-account" onClick={add}>
            {texts.addToPool}
          </Button>
          {/* What is typed stays for the next time. */}
          <Button variant="outline" size="sm" onClick={() => setOpen(false)}>
            {texts.cancel}
          </Button>
        </div>
      ) : (
        <div className="flex flex-wrap gap-item-gap">
          <Button variant="ghost" size="sm" testid="btn-add-provider-account" onClick={() => setOpen(true)}>
            <Plus aria-hidden />
            {texts.addAccount}
          </Button>
          {isCodex && (
            <Button
              variant="outline"
              size="sm"
              testid="btn-import-codex-account"
              disabled={isImporting}
              onClick={importCodex}
            >
              {isImporting && <LoaderCircle aria-hidden className="animate-spin" />}
              {texts.importCodex}
            </Button>
          )}
        </div>
      )}
      {importError && (
        <p
          role="alert"
          data-testid="provider-account-import-error"
          className="select-text text-destructive-text text-xs"
        >
          {importError}
        </p>
      )}
    </div>
  );
}
