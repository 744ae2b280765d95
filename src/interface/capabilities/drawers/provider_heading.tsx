/*
 * Draws the head of a provider's drawer: an icon button that opens a grid of catalog icons, and a
 * title that turns into an input when clicked. What it shows comes from `edits`, and each change
 * goes out at once through `detail.edit`, so the typed text isn't held here. Its own state is only
 * whether the grid is open and whether the title is being edited. Enter in the title input is the
 * one thing here that calls `onSave`.
 */
import { Pencil } from 'lucide-react';
import { useState } from 'react';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { Badge } from '../../design/badge';
import { DialogTitle } from '../../design/dialog';
import { Input } from '../../design/input';
import { Popover, PopoverContent, PopoverTrigger } from '../../design/popover';
import { PROVIDER_CATALOG } from '../../model_choice/provider_brands';
import { ProviderIcon } from '../../model_choice/provider_icon';
import type { DriverDescription } from '../../providers/provider_presets';
import { useCapabilityTexts } from '../capability_texts';
import type { ProviderDetail } from '../provider_detail/provider_detail';
import { isOwnProvider, type ProviderEdits } from '../provider_detail/provider_edits';

interface IconPickerProps {
  /**
   * Compared with the ids of `PROVIDER_CATALOG` to mark the pressed button; a value that matches
   * no id leaves the whole grid unpressed.
   */
  icon: string;
  /**
   * Goes to the trigger's icon only. The icons in the grid get nothing but their catalog id.
   */
  providerName: string;
  onPick(icon: string): void;
}

function IconPicker({ icon, providerName, onPick }: IconPickerProps) {
  const texts = useCapabilityTexts();
  // Controlled here because a click on an icon has to close the popover itself; the trigger and
  // the popover report their own changes through `onOpenChange`.
  const [isOpen, setOpen] = useState(false);
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger
        child={({ props }) => (
          <button
            {...props}
            type="button"
            data-testid="provider-icon-trigger"
            title={texts.changeIcon}
            aria-label={texts.changeIcon}
            className="relative grid size-control-xl shrink-0 place-content-center rounded-lg border border-border-subtle bg-card outline-none transition-colors hover:border-accent-border focus-visible:ring-2 focus-visible:ring-ring"
          >
            <ProviderIcon brand={icon} provider={providerName} className="size-icon-lg" />
            <span className="-right-stack -bottom-stack absolute grid size-icon-sm place-content-center rounded-full border border-border-subtle bg-card text-muted-foreground">
              <Pencil aria-hidden className="size-card-pad-sm" />
            </span>
          </button>
        )}
      />
      <PopoverContent
        testid="provider-icon-picker"
        align="start"
        sideOffset={8}
        className="grid grid-cols-4 gap-stack"
      >
        {PROVIDER_CATALOG.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-label={texts.chooseIcon(label)}
            aria-pressed={id === icon}
            onClick={() => {
              // Only hands the id up. The pressed mark and the trigger's icon change when the new
              // `icon` prop arrives.
              onPick(id);
              setOpen(false);
            }}
            className="flex w-drawer-action flex-col items-center gap-stack rounded-md p-card-pad-sm text-2xs outline-none transition-colors hover:bg-muted focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-accent-soft"
          >
            <ProviderIcon brand={id} className="size-icon-md" />
            <span className="max-w-full truncate">{label}</span>
          </button>
        ))}
      </PopoverContent>
    </Popover>
  );
}

interface ProviderHeadingProps {
  provider: ProviderRecord;
  driver: DriverDescription;
  detail: ProviderDetail;
  /**
   * The values being edited, which may differ from the stored `provider` until they are saved.
   */
  edits: ProviderEdits;
  onSave(): void;
}

/** The provider's sign and name, which can be changed in place. */
export function ProviderHeading({ provider, driver, detail, edits, onSave }: ProviderHeadingProps) {
  const texts = useCapabilityTexts();
  const [isEditing, setEditing] = useState(false);
  // Decides which field the title stands for, both when reading it and when writing it, so the two
  // places must keep the same choice.
  const isOwn = isOwnProvider(provider);
  // An own provider is renamed itself; for the others only the display name changes and `name`
  // stays as it is.
  const text = isOwn ? edits.name : edits.displayName;
  // An emptied field falls back to the stored name, so that the button keeps something to click.
  // With the name "Ollama" and no display name the button says "Ollama", while the input, which
  // gets `text`, stays empty.
  const title = text || provider.name;
  // Leaves out the driver's badge where it would only repeat the title. Case and outer spaces
  // don't count: the label "Ollama" and the title " ollama" are the same here, "Ollama at home" is
  // not and gets the badge.
  const isDriverNamed = driver.label.trim().toLowerCase() === title.trim().toLowerCase();
  return (
    <>
      <IconPicker icon={edits.icon} providerName={provider.name} onPick={(icon) => detail.edit({ icon })} />
      <div className="flex min-w-none flex-1 flex-col gap-micro">
        <DialogTitle className="flex min-w-none items-center gap-item-gap text-base">
          {isEditing ? (
            <Input
              autoFocus
              data-keeps-escape
              size="xs"
              testid="detail-title-name-input"
              aria-label={isOwn ? texts.providerName : texts.providerDisplayName}
              value={text}
              onValueChange={(next) => detail.edit(isOwn ? { name: next } : { displayName: next })}
              // Only once the next field has the focus: the dialog fetches it back when its element goes before that. Where
              // the whole window has lost it, the user comes back to where he was.
              onBlur={({ target }) =>
                setTimeout(() => document.activeElement !== target && setEditing(false))
              }
              onKeyDown={(event) => {
                // While an input method is composing, Enter and Escape belong to its candidates
                // and must not end the editing. Other keys go on to the input untouched.
                if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
                // Keeps the browser from doing its own thing with the key, such as submitting a
                // form around the input at Enter.
                event.preventDefault();
                // Escape ends the editing too but takes nothing back: every keystroke has already
                // gone to `detail.edit`.
                setEditing(false);
                // Needs no text passed along, for the same reason: the edits already hold what was
                // typed.
                if (event.key === 'Enter') onSave();
              }}
            />
          ) : (
            <button
              type="button"
              data-testid="detail-title-name-display"
              title={texts.rename}
              onClick={() => setEditing(true)}
              className="truncate rounded-sm outline-none hover:underline hover:decoration-dotted hover:underline-offset-4 focus-visible:ring-2 focus-visible:ring-ring"
            >
              {title}
            </button>
          )}
          {!isDriverNamed && (
            <Badge
              variant="secondary"
              size="2xs"
              testid="detail-header-provider-type"
              data-provider-type={driver.id}
              title={driver.description}
            >
              {driver.label}
            </Badge>
          )}
        </DialogTitle>
        {driver.extensionPackage && (
          <p data-testid="detail-provider-source" className="truncate text-muted-foreground text-xs">
            {texts.fromPackage(driver.extensionPackage)}
          </p>
        )}
      </div>
    </>
  );
}
