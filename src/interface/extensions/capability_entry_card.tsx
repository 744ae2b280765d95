/*
 * Renders one capability as a list item: its name, id, description, mount state and target, with
 * the parameter schema and the raw declaration folded away. Name and description follow the active
 * locale, which is read from a store, so a change of language draws the card again. Parts without
 * content are left out.
 */
import { useStore } from '@nanostores/react';
import { ChevronRight, CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { recordOf, textOf } from '../../shared/api/json_record';
import type { AppLocale } from '../../shared/api/locale';
import { appLocale } from '../texts/active_locale';
import { sayManifestText } from '../texts/manifest_words';
import { type ExtensionCapabilityEntry, formatJson } from './capability_summary';
import { useExtensionTexts } from './extension_texts';

/** Manifests may name an entry in both languages. */
function localNameOf({ manifestEntry }: ExtensionCapabilityEntry, locale: AppLocale): string {
  // Any locale other than en-US takes the Chinese pair of members.
  const members = locale === 'en-US' ? ['nameEn', 'title'] : ['nameZh', 'titleZh'];
  return textOf(recordOf(manifestEntry), ...members);
}

/**
 * The browser's own details element keeps track of open and closed, so no React state is needed;
 * the arrow turns through the group-open class.
 */
function Disclosure({ label, text }: { label: string; text: string }) {
  return (
    <details className="group/disclosure">
      <summary className="flex w-fit cursor-pointer list-none items-center gap-stack rounded-sm text-muted-foreground text-xs transition-colors hover:text-foreground">
        <ChevronRight
          aria-hidden
          className="size-icon-2xs transition-transform group-open/disclosure:rotate-90"
        />
        {label}
      </summary>
      <pre className="mt-control-tight max-h-tool-output select-text overflow-auto whitespace-pre-wrap break-words rounded-md bg-code-background p-card-pad-sm font-mono text-2xs">
        {text}
      </pre>
    </details>
  );
}

interface CapabilityEntryCardProps {
  entry: ExtensionCapabilityEntry;
  /** For an entry that has none itself. */
  fallbackName: string;
  /**
   * Placed at the end of the card, below the declaration.
   */
  children?: ReactNode;
}

/** One capability that an extension brings. */
export function CapabilityEntryCard({ entry, fallbackName, children }: CapabilityEntryCardProps) {
  const texts = useExtensionTexts();
  const locale = useStore(appLocale);
  // The || skips an empty text as well as a missing one: the manifest's name for the locale comes
  // first, then entry.name, and fallbackName steps in if sayManifestText returns nothing to show.
  const name = sayManifestText(localNameOf(entry, locale) || entry.name, locale) || fallbackName;
  const description = sayManifestText(entry.description, locale);
  const { id, mountedNow, targetRoot, parametersSchema, manifestEntry } = entry;
  // The id gets its own line unless it is empty or already serves as the name. The mounted note
  // needs both mountedNow and a manifest entry, while the declaration shows for anything but
  // undefined, so an entry of null would still get one.
  return (
    <li className="flex min-w-none flex-col gap-control-tight rounded-lg border border-border-subtle bg-card p-card-compact">
      <div className="flex min-w-none flex-col">
        <span className="break-words font-medium text-sm">{name}</span>
        {id !== '' && id !== name && (
          <span className="select-text break-all font-mono text-2xs text-muted-foreground">{id}</span>
        )}
      </div>
      {description !== '' && (
        <p className="select-text break-words text-muted-foreground text-xs">{description}</p>
      )}
      {mountedNow && manifestEntry !== undefined && (
        <p className="flex items-start gap-stack text-success-foreground-aa text-xs">
          <CircleCheck aria-hidden className="mt-micro size-icon-2xs shrink-0" />
          {texts.mountedNow}
        </p>
      )}
      {targetRoot && (
        <p className="select-text break-words text-muted-foreground text-xs">{texts.mountRoot(targetRoot)}</p>
      )}
      {parametersSchema && <Disclosure label={texts.showSchema} text={parametersSchema} />}
      {manifestEntry !== undefined && (
        <Disclosure label={texts.showDeclaration} text={formatJson(manifestEntry)} />
      )}
      {children}
    </li>
  );
}
