import { mergeClasses } from '../design/merge_classes';

interface ModelLabelProps {
  /** A model behind its provider and a slash, or a group. */
  label: string;
  className?: string;
}

/** The name of a model or of a group. Where there is no room for all of it, the provider is cut, not the model. */
export function ModelLabel({ label, className }: ModelLabelProps) {
  const slash = label.indexOf('/');
  return (
    <span title={label} className={mergeClasses('flex min-w-none', className)}>
      {slash > 0 && (
        // With less room than for a letter and dots it wraps out of sight, which no line does with its first item.
        <span className="flex h-lh min-w-none shrink-[9999] flex-wrap overflow-hidden before:h-lh before:content-['']">
          <span className="flex min-w-none max-w-max flex-[1_1_2.5ch]">
            <span className="truncate">{label.slice(0, slash)}</span>/
          </span>
        </span>
      )}
      <span className="truncate">{slash > 0 ? label.slice(slash + 1) : label}</span>
    </span>
  );
}
