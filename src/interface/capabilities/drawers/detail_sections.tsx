/*
 * Shows read-only facts about a tool, tool server, connection or event source as titled sections.
 * ToolDetailSections and ConnectionDetailSections first turn an entry into a view of its values,
 * and the markup then reads the view rather than the entry. DetailSection frames a heading with
 * its content, while FactList and Fact pair labels with values; a Fact belongs inside a FactList,
 * because its dt and dd need a dl around them.
 */
import { ShieldCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { Badge } from '../../design/badge';
import type { CapabilityItem } from '../../providers/capability_item';
import { connectionSpecView, toolRuntimeView } from '../../providers/tool_server_item';
import { useCapabilityTexts } from '../capability_texts';

interface DetailSectionProps {
  title: string;
  testid: string;
  /** Stands at the end of the heading's line. */
  note?: ReactNode;
  children: ReactNode;
}

/**
 * The note is drawn only when it has something to show, so callers may pass an empty text.
 */
export function DetailSection({ title, testid, note, children }: DetailSectionProps) {
  return (
    <section data-testid={testid} className="flex flex-col gap-item-gap">
      <header className="flex flex-wrap items-baseline justify-between gap-item-gap">
        <h3 className="font-semibold text-sm">{title}</h3>
        {note && <span className="text-muted-foreground text-xs">{note}</span>}
      </header>
      {children}
    </section>
  );
}

/**
 * HTML lets a dl hold div elements that group a dt with its dd, which is how each Fact keeps its
 * pair on one line.
 */
export const FactList = ({ children }: { children: ReactNode }) => (
  <dl className="flex flex-col gap-item-gap text-sm">{children}</dl>
);

/**
 * The testid goes on the value, not on the row, so a test that looks it up reads the value without
 * the label.
 */
export function Fact({ label, testid, children }: { label: string; testid?: string; children: ReactNode }) {
  return (
    <div className="flex gap-card-gap">
      <dt className="w-preset shrink-0 text-muted-foreground">{label}</dt>
      <dd data-testid={testid} className="min-w-none flex-1 select-text break-words">
        {children}
      </dd>
    </div>
  );
}

/** The command behind a tool or tool server, the tools that it offers, and its rights. */
export function ToolDetailSections({ item }: { item: CapabilityItem }) {
  const texts = useCapabilityTexts();
  // What varies with the entry in these sections comes from this view: protocol, command,
  // environment, isolation, tools and policies. The remarks on local running, unknown isolation,
  // resource figures and limits are fixed texts that appear for every entry. Tool names serve as
  // React keys, so the list must not name a tool twice.
  const view = toolRuntimeView(item);
  return (
    <>
      <DetailSection title={texts.runtime} testid="detail-section-runtime">
        <FactList>
          <Fact label={texts.protocol} testid="detail-tool-protocol">
            {view.protocol}
          </Fact>
          <Fact label={texts.command}>
            <code data-testid="detail-tool-command" className="select-all font-mono text-xs">
              {view.command}
            </code>
            <span className="ml-item-gap text-muted-foreground text-xs">{texts.runsLocally}</span>
          </Fact>
          <Fact label={texts.environment}>{view.environment}</Fact>
          <Fact label={texts.isolation}>{view.isolation}</Fact>
        </FactList>
      </DetailSection>
      <DetailSection
        title={texts.exportedTools}
        testid="detail-section-tools"
        note={texts.toolCount(view.exportedTools.length)}
      >
        <ul className="flex flex-wrap gap-control-tight">
          {view.exportedTools.map((tool) => (
            <li key={tool} data-testid="detail-tool-chip" data-tool={tool}>
              <Badge
                variant="outline"
                size="2xs"
                testid={`detail-tool-chip-${tool}`}
                className="select-text font-mono"
              >
                {tool}
              </Badge>
            </li>
          ))}
        </ul>
      </DetailSection>
      <DetailSection title={texts.security} testid="detail-section-security" note={texts.isolationUnknown}>
        <p className="flex items-center gap-control-tight text-sm">
          <ShieldCheck aria-hidden className="size-icon-xs shrink-0 text-muted-foreground" />
          <span className="select-text">{view.securityPolicy}</span>
        </p>
        <p className="text-muted-foreground text-xs">{texts.noResourceFigures}</p>
        <p className="text-muted-foreground text-xs">
          {texts.noLimits} · {texts.networkPolicy(view.networkPolicy)}
        </p>
      </DetailSection>
    </>
  );
}

/** How a connection or an event source is reached, and as whom. */
export function ConnectionDetailSections({ item }: { item: CapabilityItem }) {
  const texts = useCapabilityTexts();
  // The values are printed as the view gives them, apart from the latency, which a text function
  // wraps. The status stands beside the authentication heading, not among the facts.
  const view = connectionSpecView(item);
  return (
    <>
      <DetailSection
        title={texts.connection}
        testid="detail-section-connection-spec"
        note={texts.latency(view.latencyText)}
      >
        <FactList>
          <Fact label={texts.connectionProtocol} testid="detail-connection-protocol">
            {view.protocol}
          </Fact>
          <Fact label={texts.connectionEndpoint} testid="detail-connection-endpoint">
            {view.endpointUrl}
          </Fact>
        </FactList>
      </DetailSection>
      <DetailSection
        title={texts.authentication}
        testid="detail-section-connection-auth"
        note={view.statusText}
      >
        <FactList>
          <Fact label={texts.authenticationMode}>{view.authType}</Fact>
          <Fact label={texts.credential}>{view.appIdOrSecret}</Fact>
        </FactList>
      </DetailSection>
    </>
  );
}
