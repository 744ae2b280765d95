import { type DragEvent, useRef, useState } from 'react';

/** The place of a dropped agent: beside another one, in a group, or among those without one. */
export type DropTarget = `agent:${string}` | `group:${string}`;

/** Agents that are dragged within the list. A text from elsewhere is taken for an agent's id. */
export function useAgentDrag(onDrop: (agentId: string, target: DropTarget) => void) {
  const latestDrop = useRef(onDrop);
  latestDrop.current = onDrop;
  /** The place under the pointer. */
  const [over, setOver] = useState<DropTarget | null>(null);
  const [drag] = useState(() => {
    let dragged: string | null = null;
    const end = () => {
      dragged = null;
      setOver(null);
    };
    // On entering too: whoever lets go at once would otherwise drop it nowhere.
    const offerPlace = (target: DropTarget) => (event: DragEvent) => {
      if (!dragged && !event.dataTransfer.types.includes('text/plain')) return;
      event.preventDefault();
      event.stopPropagation();
      event.dataTransfer.dropEffect = 'move';
      setOver(target);
    };
    return {
      sourceOf: (agentId: string) => ({
        draggable: true,
        onDragStart(event: DragEvent) {
          dragged = agentId;
          event.dataTransfer.setData('text/plain', agentId);
          event.dataTransfer.effectAllowed = 'move';
        },
        onDragEnd: end,
      }),

      /** Targets lie in each other; the innermost takes the agent. */
      targetOf: (target: DropTarget) => ({
        onDragEnter: offerPlace(target),
        onDragOver: offerPlace(target),
        onDrop(event: DragEvent) {
          event.preventDefault();
          event.stopPropagation();
          const agentId = dragged ?? event.dataTransfer.getData('text/plain').trim();
          end();
          if (agentId) latestDrop.current(agentId, target);
        },
      }),
    };
  });
  return { drag, over };
}

export type AgentDrag = ReturnType<typeof useAgentDrag>['drag'];
