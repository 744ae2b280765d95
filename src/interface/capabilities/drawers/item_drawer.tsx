import type { ReactNode } from 'react';
import { Badge } from '../../design/badge';
import { DialogTitle } from '../../design/dialog';
import type { CapabilityItem } from '../../providers/capability_item';
import { parseToolServerItem } from '../../providers/tool_server_item';
import { useMessages } from '../../texts/message_formatter';
import { classifyCapabilityItem, findCategory, nameCategory } from '../capability_categories';
import { useCapabilityTexts } from '../capability_texts';
import { CapabilityIcon } from '../lists/capability_icon';
import { DetailDrawer } from './detail_drawer';

function Section({ title, testid, children }: { title: string; testid: string; children: ReactNode }) {
  return (
    <section data-testid={testid} className="flex flex-col gap-item-gap">
      <h3 className="font-semibold text-sm">{title}</h3>
      {children}
    </section>
  );
}

function Fact({ label, testid, children }: { label: string; testid?: string; children: ReactNode }) {
  return (
    <div className="flex gap-card-gap">
      <dt className="w-preset shrink-0 text-muted-foreground">{label}</dt>
      <dd data-testid={testid} className="min-w-none flex-1 select-text break-words">
        {children}
      </dd>
    </div>
  );
}

const code =
  'select-text overflow-auto whitespace-pre-wrap break-words rounded-md bg-code-background p-card-pad-sm font-mono text-xs';

/** What a tool server runs and offers. */
function ServerSections({ item }: { item: CapabilityItem }) {
  const texts = useCapabilityTexts();
  const server = parseToolServerItem(item);
  if (!server) return null;
  const { transport, command, tools, policy } = server;
  return (
    <>
      <Section title={texts.runtime} testid="detail-section-runtime">
        <dl className="flex flex-col gap-item-gap text-sm">
          <Fact label={texts.protocol} testid="detail-tool-protocol">
            {transport}
          </Fact>
          {command && (
            <Fact label={texts.command} testid="detail-tool-command">
              <code className="font-mono text-xs">{command}</code>
            </Fact>
          )}
          <Fact label={texts.security}>{policy}</Fact>
        </dl>
      </Section>
      <Section
        title={`${texts.exportedTools} · ${texts.toolCount(tools.length)}`}
        testid="detail-section-tools"
      >
        <ul className="flex flex-wrap gap-control-tight">
          {tools.map((tool) => (
            <li key={tool} data-testid="detail-tool-chip" data-tool={tool}>
              <Badge variant="outline" size="2xs" className="select-text font-mono">
                {tool}
              </Badge>
            </li>
          ))}
        </ul>
      </Section>
    </>
  );
}

/** What is known of an entry that can't be edited here. */
export function ItemDrawer({ item, onClose }: { item: CapabilityItem; onClose(): void }) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  const { id, title, summary, statusText, extensionPackage, parametersSchema } = item;
  const category = findCategory(classifyCapabilityItem(item) ?? 'tools');
  return (
    <DetailDrawer
      name={title}
      onClose={onClose}
      header={
        <>
          <CapabilityIcon item={item} />
          <div className="flex min-w-none flex-wrap items-center gap-item-gap">
            <DialogTitle className="break-words text-base">{title}</DialogTitle>
            <Badge variant="secondary" size="2xs">
              {nameCategory(category, t)}
            </Badge>
          </div>
        </>
      }
    >
      <p className="select-text text-sm">{summary}</p>
      <dl className="flex flex-col gap-item-gap text-sm">
        <Fact label={texts.status}>{statusText}</Fact>
        <Fact label={texts.identity}>
          <code className="font-mono text-xs">{id}</code>
        </Fact>
        {extensionPackage && (
          <Fact label={texts.package}>
            <code className="font-mono text-xs">{extensionPackage}</code>
          </Fact>
        )}
      </dl>
      <ServerSections item={item} />
      {parametersSchema && (
        <Section title={texts.parameters} testid="detail-section-parameters">
          <pre className={code}>{parametersSchema}</pre>
        </Section>
      )}
    </DetailDrawer>
  );
}
