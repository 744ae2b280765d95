/*
 * Draws the form for one proxy draft, new or existing. It holds no values of its own: each input
 * shows a field of the draft and reports a change as a partial object, which comes back through
 * the draft property. Submitting asks the preset logic to save, and the form goes when its parent
 * no longer has a draft. For a saved password there is just a flag, and the user can keep, replace
 * or clear it.
 */
import { useStore } from '@nanostores/react';
import { type ReactNode, useEffect } from 'react';
import { PROXY_SCHEMES } from '../../../shared/api/browser_records';
import { inappBrowser } from '../../browser/in_app_browser';
import { Button } from '../../design/button';
import { Checkbox } from '../../design/checkbox';
import { handFocusTo } from '../../design/focus_handover';
import { FormField } from '../../design/form_field';
import { Input } from '../../design/input';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { useMessages } from '../../texts/message_formatter';
import type { ProxyDraft, ProxyPresets } from './proxy_presets';

interface ProxyPresetEditorProps {
  presets: ProxyPresets;
  /**
   * The port is text here like the values of the other inputs, so an entry such as 65536 can stand
   * until saving turns it down.
   */
  draft: ProxyDraft;
  /** Stands above the buttons. */
  children: ReactNode;
}

/**
 * While the checkbox for clearing is ticked the password input is disabled, so a new password
 * can't be typed at the same time. The checkbox itself appears only for a draft with a saved
 * password.
 */
export function BrowserProxyPresetEditor({ presets, draft, children }: ProxyPresetEditorProps) {
  const t = useMessages();
  const { proxyBusy } = useStore(inappBrowser.state);
  // Taken out of the object and called bare, as is presets.close below, so neither may rely on
  // `this`.
  const { change } = presets;
  // Blank counts as empty, so a name of spaces keeps the save button off. The port isn't looked at
  // here; its range is checked on saving.
  const isIncomplete = draft.name.trim() === '' || draft.host.trim() === '';
  const plain = { spellCheck: false, autoComplete: 'off' };
  // Only the cleanup does something: when the form goes, or turns to another draft, the focus is
  // passed to the edit button of the draft it leaves. A new draft has no such button, so the add
  // button is named as well.
  useEffect(() => () => handFocusTo(`browser-proxy-edit-${draft.id}`, 'browser-proxy-add-btn'), [draft.id]);
  return (
    <form
      data-testid="browser-proxy-editor-form"
      className="flex flex-col gap-panel rounded-lg border border-border-subtle p-panel"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void presets.save();
      }}
    >
      <div className="grid gap-panel sm:grid-cols-2">
        <FormField label={t('settings.space.browserProxyNameLabel')}>
          <Input
            autoFocus
            testid="browser-proxy-name-input"
            placeholder={t('settings.space.browserProxyNamePlaceholder')}
            value={draft.name}
            onValueChange={(name) => change({ name })}
          />
        </FormField>
        <FormField label={t('settings.space.browserProxySchemeLabel')}>
          <Select
            value={draft.scheme}
            onValueChange={(value) => {
              // The select reports a plain text; looking it up gives the known scheme type and
              // drops anything else.
              const scheme = PROXY_SCHEMES.find((known) => known === value);
              if (scheme) change({ scheme });
            }}
          >
            <SelectTrigger testid="browser-proxy-scheme-select" />
            <SelectContent>
              {PROXY_SCHEMES.map((scheme) => (
                <SelectItem key={scheme} value={scheme} testid={`browser-proxy-scheme-${scheme}`}>
                  {scheme}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </FormField>
        <FormField label={t('settings.space.browserProxyHostLabel')}>
          <Input
            {...plain}
            testid="browser-proxy-host-input"
            className="font-mono"
            placeholder="127.0.0.1"
            value={draft.host}
            onValueChange={(host) => change({ host })}
          />
        </FormField>
        <FormField label={t('settings.space.browserProxyPortLabel')}>
          <Input
            {...plain}
            testid="browser-proxy-port-input"
            className="font-mono"
            inputMode="numeric"
            placeholder="1080"
            value={draft.port}
            onValueChange={(port) => change({ port })}
          />
        </FormField>
        <FormField label={t('settings.space.browserProxyUserLabel')}>
          <Input
            {...plain}
            testid="browser-proxy-user-input"
            value={draft.username}
            onValueChange={(username) => change({ username })}
          />
        </FormField>
        <FormField label={t('settings.space.browserProxyPassLabel')}>
          <Input
            testid="browser-proxy-pass-input"
            type="password"
            autoComplete="new-password"
            placeholder={draft.hasPassword ? t('settings.space.browserProxyPassKeepPlaceholder') : undefined}
            disabled={draft.clearsPassword}
            value={draft.password}
            onValueChange={(password) => change({ password })}
          />
        </FormField>
      </div>
      {draft.hasPassword && (
        // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is one
        <label className="flex items-center gap-item-gap text-sm">
          <Checkbox
            checked={draft.clearsPassword}
            onCheckedChange={(clearsPassword) => change({ clearsPassword })}
          />
          {t('settings.space.browserProxyClearPass')}
        </label>
      )}
      <FormField label={t('settings.space.browserProxyBypassLabel')}>
        <Input
          {...plain}
          testid="browser-proxy-bypass-input"
          className="font-mono"
          placeholder="<-loopback>"
          value={draft.bypassRules}
          onValueChange={(bypassRules) => change({ bypassRules })}
        />
      </FormField>
      {children}
      <div className="flex justify-end gap-item-gap">
        <Button variant="outline" testid="browser-proxy-cancel-btn" onClick={presets.close}>
          {t('settings.space.browserProxyCancelBtn')}
        </Button>
        <Button type="submit" testid="browser-proxy-save-btn" disabled={proxyBusy || isIncomplete}>
          {t('settings.space.browserProxySaveBtn')}
        </Button>
      </div>
    </form>
  );
}
