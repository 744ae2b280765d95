/*
 * Draws the dialog in which the user types a proxy for a single tab. Whether it is open, its
 * fields, its error and its progress are all held by the screen, under proxyDialog. Inputs send
 * the screen just the field that changed, and a submit passes nothing, so the screen's state is
 * the one source of the values. The same form serves a new tab and the reopening of a page.
 */
import { useStore } from '@nanostores/react';
import { Button } from '../../design/button';
import { Checkbox } from '../../design/checkbox';
import { DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { FormField } from '../../design/form_field';
import { Input } from '../../design/input';
import { useMessages } from '../../texts/message_formatter';
import type { BrowserScreen, ProxyDialog } from '../browser_screen';

function ProxyForm({ screen, dialog }: { screen: BrowserScreen; dialog: ProxyDialog }) {
  const t = useMessages();
  // Held beside the dialog and not in it. The menu of the proxy badge shows the same setting, so a
  // choice made there is already ticked here.
  const { closeOriginal } = useStore(screen.state);
  // Reopening offers to close the original tab. In the other case there is no page yet, so the
  // form asks for an address instead.
  const isReopening = dialog.mode === 'reopen';
  // With the class contents the form makes no box of its own, so header, fields and footer are
  // laid out as if they were direct children of the dialog.
  return (
    <form
      className="contents"
      onSubmit={(event) => {
        // Stops the browser from sending the form and loading a new document over the interface.
        event.preventDefault();
        // The outcome comes back through the screen's state: a message in dialog.error marks the
        // proxy field as invalid and appears as the alert.
        void screen.submitProxyDialog();
      }}
    >
      <DialogHeader>
        <DialogTitle>
          {t(isReopening ? 'browserTabs.proxyReopenTitle' : 'browserTabs.proxyCustomTitle')}
        </DialogTitle>
      </DialogHeader>
      <FormField label={t('browserTabs.proxyCustomUrlLabel')}>
        <Input
          autoFocus
          testid="inapp-browser-custom-proxy-input"
          aria-invalid={dialog.error !== null}
          className="font-mono"
          placeholder={t('browserTabs.proxyCustomUrlPlaceholder')}
          spellCheck={false}
          autoComplete="off"
          value={dialog.proxy}
          onValueChange={(proxy) => screen.changeProxyDialog({ proxy })}
        />
      </FormField>
      {isReopening ? (
        // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is one
        <label
          data-testid="inapp-browser-custom-close-original"
          className="flex items-center gap-item-gap text-sm"
        >
          <Checkbox checked={closeOriginal} onCheckedChange={screen.setCloseOriginal} />
          {t('browserTabs.proxyCloseOriginal')}
        </label>
      ) : (
        <FormField label={t('browserTabs.proxyTargetUrlLabel')}>
          <Input
            testid="inapp-browser-custom-url-input"
            className="font-mono"
            placeholder={t('browserTabs.proxyTargetUrlPlaceholder')}
            spellCheck={false}
            autoComplete="off"
            value={dialog.url}
            onValueChange={(url) => screen.changeProxyDialog({ url })}
          />
        </FormField>
      )}
      {dialog.error && (
        <p
          role="alert"
          data-testid="inapp-browser-custom-proxy-error"
          className="break-words text-destructive-text text-xs"
        >
          {dialog.error}
        </p>
      )}
      <DialogFooter>
        <Button
          variant="outline"
          testid="inapp-browser-custom-proxy-cancel"
          onClick={screen.closeProxyDialog}
        >
          {t('browserTabs.proxyCancelBtn')}
        </Button>
        <Button type="submit" testid="inapp-browser-custom-proxy-submit" disabled={dialog.isOpening}>
          {t('browserTabs.proxyOpenBtn')}
        </Button>
      </DialogFooter>
    </form>
  );
}

/** Opens one tab with a proxy that no preset holds. */
export function CustomProxyDialog({ screen }: { screen: BrowserScreen }) {
  const { proxyDialog } = useStore(screen.state);
  // Closing removes the form altogether, so each opening mounts a new one and its autofocus takes
  // effect again.
  if (!proxyDialog) return null;
  // While the tab is opening, the frame is told that it is saving and the submit button is off,
  // but Cancel can still be pressed.
  return (
    <FormDialog isSaving={proxyDialog.isOpening} onClose={screen.closeProxyDialog}>
      <DialogContent testid="inapp-browser-custom-proxy-dialog" aria-describedby={undefined}>
        <ProxyForm screen={screen} dialog={proxyDialog} />
      </DialogContent>
    </FormDialog>
  );
}
