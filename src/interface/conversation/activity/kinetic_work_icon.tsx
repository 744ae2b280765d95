import { Pickaxe, Sparkles, Zap } from 'lucide-react';
import { mergeClasses } from '../../design/merge_classes';
import './kinetic_work_icon.css';

type WorkKind = 'mine' | 'think' | 'spark' | 'dispatch';

interface KineticWorkIconProps {
  kind?: WorkKind;
  /** A line about the work, from which the kind follows where none is given. */
  hint?: string;
  className?: string;
}

function kindOf(hint: string): WorkKind {
  if (/唤起|派发| called in /.test(hint)) return 'dispatch';
  return /思考| is thinking/.test(hint) ? 'think' : 'mine';
}

/** A small picture of somebody at work that moves twice and then rests. */
export function KineticWorkIcon({
  hint = '',
  kind = kindOf(hint),
  className = 'size-icon-xs text-warning-strong',
}: KineticWorkIconProps) {
  const Icon = kind === 'mine' ? Pickaxe : kind === 'dispatch' ? Zap : Sparkles;
  return (
    <span
      aria-hidden
      data-slot="kinetic-work-icon"
      data-kinetic-kind={kind}
      className={mergeClasses('kinetic-work-icon', className)}
    >
      <Icon strokeWidth={2} />
    </span>
  );
}
