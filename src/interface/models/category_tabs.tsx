/*
 * Renders one toggle button per category and reports the clicked one through `onPick`. It holds no
 * state of its own: the parent passes `active`, and the pressed look follows from comparing each
 * category with it, so a click shows nothing until the parent passes a new `active`.
 */
import type { ModelCategory } from '../../shared/api/model_records';
import { Badge } from '../design/badge';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';

/**
 * Being a full `Record` over `ModelCategory`, this stops compiling when a category is added
 * without a label.
 */
const LABEL_KEYS: Readonly<Record<ModelCategory, MessageKey>> = {
  text: 'settings.space.categoryTabChat',
  image: 'settings.space.categoryTabImage',
  video: 'settings.space.categoryTabVideo',
  audio: 'settings.space.categoryTabAudio',
  music: 'settings.space.categoryTabMusic',
  search: 'settings.space.categoryTabSearch',
  decision: 'settings.space.categoryTabDecision',
};

interface CategoryTabsProps {
  /**
   * Shown in the order given. Entries must be distinct, as each one serves as its button's React
   * key.
   */
  categories: readonly ModelCategory[];
  /**
   * If this is not among `categories`, no button appears pressed.
   */
  active: ModelCategory;
  onPick: (category: ModelCategory) => void;
}

export function CategoryTabs({ categories, active, onPick }: CategoryTabsProps) {
  const t = useMessages();
  return (
    <fieldset data-testid="category-modal-tabs" className="flex flex-wrap gap-stack">
      {categories.map((category) => (
        <button
          key={category}
          type="button"
          data-testid={`category-tab-${category}`}
          aria-pressed={category === active}
          onClick={() => onPick(category)}
          className="flex h-control-sm items-center gap-control-tight rounded-md px-card-pad-sm text-muted-foreground text-sm outline-none transition-colors hover:bg-muted/emphasis hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:bg-accent aria-pressed:font-medium aria-pressed:text-accent-foreground"
        >
          {t(LABEL_KEYS[category])}
          {category === 'decision' && (
            <Badge variant="secondary" size="2xs">
              ZARV
            </Badge>
          )}
        </button>
      ))}
    </fieldset>
  );
}
