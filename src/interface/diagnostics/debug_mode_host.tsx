import { useEffect } from 'react';
import { toggleDebugMode } from '../stores/debug_mode';
import { installDebugInspectClick } from './debug_inspect_click';
import { DebugInspector } from './debug_inspector';
import { DebugModeBadge } from './debug_mode_badge';
import { KeySequenceMatcher } from './key_sequence';
import { followChatSessions } from './turn_context_store';

function installDebugKeys(): () => void {
  const matcher = new KeySequenceMatcher();
  const watch = (event: KeyboardEvent) => {
    if (matcher.push(event)) toggleDebugMode();
  };
  window.addEventListener('keydown', watch);
  return () => window.removeEventListener('keydown', watch);
}

/**
 * The hidden debug mode. The shell mounts it once for the life of the page, as the last child of its root and with
 * `showBadge` false: the navigation rail shows the `DebugModeBadge`.
 */
export function DebugModeHost({ showBadge = true, className }: { showBadge?: boolean; className?: string }) {
  useEffect(() => {
    const removals = [installDebugKeys(), installDebugInspectClick(), followChatSessions()];
    return () => {
      for (const remove of removals) remove();
    };
  }, []);
  return (
    <>
      {showBadge && <DebugModeBadge className={className} />}
      <DebugInspector />
    </>
  );
}
