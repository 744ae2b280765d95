/*
 * Keeps a map from route to breadcrumb in an atom and replaces it only when a breadcrumb really
 * changes. What a screen hands in is first brought into one form, then compared with what is
 * stored; an equal one is dropped, so that listeners aren't woken. Keys are trimmed on writing and
 * reading alike.
 */
import { atom, readonlyType } from 'nanostores';

interface BreadcrumbSegment {
  label: string;
  onClick?: () => void;
}

export interface RouteBreadcrumb {
  onRootClick?: () => void;
  segments: readonly BreadcrumbSegment[];
}

/** A title that a screen doesn't know yet may be missing; its segment is left out. */
type SegmentInput = Omit<BreadcrumbSegment, 'label'> & { label?: string | null };
type RouteBreadcrumbInput =
  readonly SegmentInput[] | { onRootClick?: () => void; segments?: readonly SegmentInput[] };

/**
 * One frozen object for all routes without a breadcrumb, so that repeated reads give the same
 * identity.
 */
const EMPTY_BREADCRUMB: RouteBreadcrumb = Object.freeze({ segments: Object.freeze([]) });

const isSegmentList = (input: RouteBreadcrumbInput): input is readonly SegmentInput[] => Array.isArray(input);

/**
 * Takes a bare list or an object. Labels are trimmed and blank ones dropped: " Goals " stays as
 * "Goals", while " " and a missing label go.
 */
function normalize(input: RouteBreadcrumbInput): RouteBreadcrumb {
  const { onRootClick, segments = [] } = isSegmentList(input) ? { segments: input } : input;
  return {
    ...(onRootClick && { onRootClick }),
    segments: segments
      .map(({ label, onClick }) => ({ label: label?.trim() ?? '', ...(onClick && { onClick }) }))
      .filter(({ label }) => label !== ''),
  };
}

/**
 * Functions are compared by identity, so a caller that makes a new handler each time publishes
 * each time.
 */
function isEqual(left: RouteBreadcrumb, right: RouteBreadcrumb): boolean {
  return (
    left.onRootClick === right.onRootClick &&
    left.segments.length === right.segments.length &&
    left.segments.every(({ label, onClick }, index) => {
      const other = right.segments[index];
      return label === other?.label && onClick === other.onClick;
    })
  );
}

/** The breadcrumbs that the top bar shows for each route. */
export function createRouteBreadcrumbs() {
  const all = atom<ReadonlyMap<string, RouteBreadcrumb>>(new Map());
  let updateCount = 0;

  function replace(key: string, breadcrumb?: RouteBreadcrumb): void {
    // A copy, since an atom tells its listeners only of a new reference; changing the stored map
    // in place would go unnoticed.
    const next = new Map(all.get());
    if (breadcrumb) next.set(key, breadcrumb);
    else next.delete(key);
    updateCount += 1;
    all.set(next);
  }

  return {
    /** For components; a breadcrumb that stays equal keeps its identity. */
    all: readonlyType(all),

    setRouteBreadcrumb(routeKey: string, input: RouteBreadcrumbInput): void {
      const key = routeKey.trim();
      if (key === '') return;
      const breadcrumb = normalize(input);
      const current = all.get().get(key);
      if (!current || !isEqual(current, breadcrumb)) replace(key, breadcrumb);
    },

    clearRouteBreadcrumb(routeKey: string): void {
      const key = routeKey.trim();
      if (all.get().has(key)) replace(key);
    },

    getRouteBreadcrumb: (routeKey: string): RouteBreadcrumb =>
      all.get().get(routeKey.trim()) ?? EMPTY_BREADCRUMB,

    resetAllRouteBreadcrumbs(): void {
      updateCount = 0;
      all.set(new Map());
    },

    getUpdateCountForTests: () => updateCount,
  };
}

/**
 * The methods don't use "this", so they can be taken out of the store and called alone.
 */
export const routeBreadcrumbs = createRouteBreadcrumbs();
export const { setRouteBreadcrumb, clearRouteBreadcrumb } = routeBreadcrumbs;
