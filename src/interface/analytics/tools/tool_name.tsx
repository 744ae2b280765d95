import { describeTool } from './tool_identity';

/** The tool's name for people and its short id; the whole id as a tooltip. */
export function ToolName({ id }: { id: string }) {
  const { canonical, label, shortName, namespace } = describeTool(id);
  return (
    <span title={canonical} className="inline-flex min-w-none flex-wrap items-baseline gap-x-control-tight">
      <span className="font-medium">{label === shortName ? shortName : `${label} · ${shortName}`}</span>
      {namespace && <span className="font-mono text-2xs text-muted-foreground">@{namespace}</span>}
    </span>
  );
}
