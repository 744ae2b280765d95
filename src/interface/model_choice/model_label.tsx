import { mergeClasses } from '../design/merge_classes';

interface ModelLabelProps {
  /** A model behind its provider and a slash, or a group. */
  label: string;
  className?: string;
}

/** What answers. Where there is no room for a model and its provider, the provider is cut, not the model. */
export function ModelLabel({ label, className }: ModelLabelProps) {
  const slash = label.indexOf('/');
  return (
    <span title={label} className={mergeClasses('flex min-w-none', className)}>
      {slash > 0 && (
        <span className="flex min-w-none shrink-[9999] overflow-hidden">
          <span className="truncate">{label.slice(0, slash)}</span>/
        </span>
      )}
      <span className="truncate">{slash > 0 ? label.slice(slash + 1) : label}</span>
    </span>
  );
}
