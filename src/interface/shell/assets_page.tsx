/*
 * Shows a placeholder for assets: a heading for screen readers and an empty state, with no loading
 * of its own. While mounted it holds the breadcrumb of the 'assets' route.
 */
import { Package } from 'lucide-react';
import { useEffect } from 'react';
import { EmptyState } from '../design/empty_state';
import { useShellTexts } from '../navigation/shell_texts';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';

export function AssetsPage() {
  const texts = useShellTexts();
  // Runs again when the texts change, so that the breadcrumb's label follows them.
  useEffect(() => {
    setRouteBreadcrumb('assets', [{ label: texts.allAssets }]);
    return () => clearRouteBreadcrumb('assets');
  }, [texts]);

  return (
    <div data-testid="assets-page" className="flex h-full flex-col">
      <h1 className="sr-only">{texts.assets}</h1>
      <div aria-live="polite" className="flex min-h-0 flex-1">
        <EmptyState testid="assets-empty" icon={Package} heading={texts.noAssets} hint={texts.noAssetsHint} />
      </div>
    </div>
  );
}

export default AssetsPage;
