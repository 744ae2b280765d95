import { type DragEvent, useRef, useState } from 'react';

/** Where a dragged agent may land: beside another one, in a group, or among those without one. */
type DropTarget = `agent:${string}` | `group:${string}`;

/** Agents that are dragged within the list. A text from elsewhere is taken for an agent's id. */
export function useAgentDrag(onDrop: (agentId: string, target: DropTarget) => void) {
  const dragged = useRef<string | null>(null);
  const [over, setOver] = useState<DropTarget | null>(null);
  const end = () => {
    dragged.current = null;
    setOver(null);
  };
  // On entering too: whoever lets go at once would otherwise drop it nowhere.
  const offerPlace = (target: DropTarget) => (event: DragEvent) => {
    if (!dragged.current && !event.dataTransfer.types.includes('text/plain')) return;
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer.dropEffect = 'move';
    setOver(target);
  };
  return {
    sourceOf: (agentId: string) => ({
      draggable: true,
      onDragStart(event: DragEvent) {
        dragged.current = agentId;
        event.dataTransfer.setData('text/plain', agentId);
        event.dataTransfer.effectAllowed = 'move';
      },
      onDragEnd: end,
    }),

    /** Targets lie in each other; the innermost takes the agent. */
    targetOf: (target: DropTarget) => ({
      'data-drag-over': over === target,
      onDragEnter: offerPlace(target),
      onDragOver: offerPlace(target),
      onDrop(event: DragEvent) {
        event.preventDefault();
        event.stopPropagation();
        const agentId = dragged.current ?? event.dataTransfer.getData('text/plain').trim();
        end();
        if (agentId) onDrop(agentId, target);
      },
    }),
  };
}

export type AgentDrag = ReturnType<typeof useAgentDrag>;
