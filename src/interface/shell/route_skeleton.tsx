/*
 * Draws blocks in the rough shape of a page while the real one is being fetched, either for the
 * content area or, with a side column, for the whole window. Both share the page blocks and the
 * test id.
 */
import { joinClasses } from '../design/join_classes';

/**
 * Without a width class a block fills its column, so callers give a height and a fraction only
 * where it should be shorter.
 */
function Block({ className }: { className: string }) {
  return <div className={joinClasses('appear-late rounded-lg bg-muted/emphasis', className)} />;
}

function PageBlocks() {
  return (
    <div className="mx-auto flex w-full max-w-content flex-col gap-panel">
      <Block className="h-icon-hero" />
      <Block className="h-chart" />
      <Block className="h-icon-hero w-1/2" />
    </div>
  );
}

/** In place of a page that is being fetched. */
export function RouteSkeleton() {
  return (
    <div data-testid="route-loading-skeleton">
      <PageBlocks />
    </div>
  );
}

/** The same for a page that fills the window. */
export function WindowSkeleton() {
  // The empty strips above both columns carry the drag mark, as the page that would bring a header
  // isn't there yet.
  return (
    <div data-testid="route-loading-skeleton" className="flex h-full">
      <div className="flex w-settings-nav flex-col gap-item-gap border-border-subtle border-r px-panel">
        <div data-desktop-drag className="h-header-h shrink-0" />
        <Block className="h-control-sm w-2/3" />
        <Block className="h-control-sm" />
        <Block className="h-control-sm" />
        <Block className="h-control-sm w-5/6" />
      </div>
      <div className="flex-1 px-layout-pad">
        <div data-desktop-drag className="mb-panel h-header-h" />
        <PageBlocks />
      </div>
    </div>
  );
}
