/*
 * Draws the proxy choices that menus have in common: the direct connection first, then the presets
 * in the order given. It reads no store. The menu around it supplies the presets and receives the
 * choice, so the same entries can serve for different actions.
 */
import type { BrowserProxyPresetDto } from '../../../shared/api/browser_records';
import { Badge } from '../../design/badge';
import { DropdownMenuItem } from '../../design/dropdown_menu';
import { useMessages } from '../../texts/message_formatter';
import { formatProxyAddress } from './proxy_address';

interface ProxyMenuEntriesProps {
  presets: readonly BrowserProxyPresetDto[];
  /** Marks the way that tabs take by themselves; `null` stands for the direct one. */
  defaultPresetId?: string | null;
  /** Begins the test ids. */
  idPrefix: string;
  /**
   * Gets the word 'direct' or the id of a preset, not its address.
   */
  onSelect(proxy: string): void;
}

/** The direct way and the presets, as choices of a menu. */
export function ProxyMenuEntries({ presets, defaultPresetId, idPrefix, onSelect }: ProxyMenuEntriesProps) {
  const t = useMessages();
  const defaultMark = (
    <Badge size="2xs" variant="secondary" className="ml-auto">
      {t('browserTabs.proxyDefaultBadge')}
    </Badge>
  );
  // The default is compared strictly: null marks the direct entry and a matching id marks its
  // preset, but leaving defaultPresetId out marks nothing. An id that no preset has marks nothing
  // either.
  return (
    <>
      <DropdownMenuItem testid={`${idPrefix}-direct`} onSelect={() => onSelect('direct')}>
        {t('browserTabs.proxyDirect')}
        {defaultPresetId === null && defaultMark}
      </DropdownMenuItem>
      {presets.map((preset) => (
        <DropdownMenuItem
          key={preset.id}
          testid={`${idPrefix}-preset-${preset.id}`}
          onSelect={() => onSelect(preset.id)}
        >
          <span className="flex min-w-none flex-col">
            <span className="truncate">{preset.name}</span>
            <span className="truncate font-mono text-2xs text-muted-foreground">
              {formatProxyAddress(preset)}
            </span>
          </span>
          {defaultPresetId === preset.id && defaultMark}
        </DropdownMenuItem>
      ))}
    </>
  );
}
