/*
 * Renders the marks beside an extension's name from its bundle and the list of installed
 * extensions. The built-in mark takes the place of the installed one, while the official and
 * update marks are decided independently of both. The caller passes in `isInstalled`, but the
 * built-in and update checks work from `installed` themselves.
 */
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { Badge } from '../design/badge';
import { isBuiltinEnabled, isUpdatable } from './extension_bundle';
import { useExtensionTexts } from './extension_texts';

interface ExtensionBadgesProps {
  bundle: ExtensionBundle;
  installed: readonly InstalledExtensionDto[];
  isInstalled: boolean;
  /** How the test id of a badge is made from its name. */
  testIdOf(badge: 'builtin' | 'installed' | 'update'): string;
}

/**
 * The empty fallback for `availableVersion` is never shown: `isUpdatable` is false without a
 * version to update to.
 */
export function ExtensionBadges({ bundle, installed, isInstalled, testIdOf }: ExtensionBadgesProps) {
  const texts = useExtensionTexts();
  return (
    <>
      {isBuiltinEnabled(bundle, installed) ? (
        <Badge variant="info" size="2xs" testid={testIdOf('builtin')}>
          {texts.builtin}
        </Badge>
      ) : (
        isInstalled && (
          <Badge variant="secondary" size="2xs" testid={testIdOf('installed')}>
            {texts.isInstalled}
          </Badge>
        )
      )}
      {bundle.official && (
        <Badge variant="outline" size="2xs">
          {texts.official}
        </Badge>
      )}
      {isUpdatable(bundle, installed) && (
        <Badge variant="warning" size="2xs" testid={testIdOf('update')}>
          {texts.updatable(bundle.availableVersion ?? '')}
        </Badge>
      )}
    </>
  );
}
