/*
 * Shows one entry of the lists in a drawer without controls for changing it. The entry is sorted
 * again here with classifyCapabilityItem, and the resulting tab gives both the badge in the header
 * and the choice between connection and tool sections. Package and parameters appear only for
 * entries that have them.
 */
import { Badge } from '../../design/badge';
import { DialogTitle } from '../../design/dialog';
import type { CapabilityItem } from '../../providers/capability_item';
import { useMessages } from '../../texts/message_formatter';
import { classifyCapabilityItem, findCategory, nameCategory } from '../capability_categories';
import { useCapabilityTexts } from '../capability_texts';
import { CapabilityIcon } from '../lists/capability_icon';
import { DetailDrawer } from './detail_drawer';
import {
  ConnectionDetailSections,
  DetailSection,
  Fact,
  FactList,
  ToolDetailSections,
} from './detail_sections';

/**
 * Here pre-wrap keeps the indentation of the schema's text while long lines still wrap.
 */
const code =
  'select-text overflow-auto whitespace-pre-wrap break-words rounded-md bg-code-background p-card-pad-sm font-mono text-xs';

/** The details of an entry that can't be edited here. */
export function ItemDrawer({ item, onClose }: { item: CapabilityItem; onClose(): void }) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  const { id, title, summary, statusText, extensionPackage, parametersSchema } = item;
  // Entries without a tab, such as workflows, are treated as tools. Without this fallback
  // findCategory would find no match and give its first tab, the providers.
  const category = findCategory(classifyCapabilityItem(item) ?? 'tools');
  // There are just two layouts: a skill or a model gets the tool sections too.
  const isConnection = category.id === 'connections' || category.id === 'events';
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
      <FactList>
        <Fact label={texts.status}>{statusText}</Fact>
        <Fact label={texts.identity}>
          <code className="font-mono text-xs">{id}</code>
        </Fact>
        {extensionPackage && (
          <Fact label={texts.package}>
            <code className="font-mono text-xs">{extensionPackage}</code>
          </Fact>
        )}
      </FactList>
      {isConnection ? <ConnectionDetailSections item={item} /> : <ToolDetailSections item={item} />}
      {parametersSchema && (
        <DetailSection title={texts.parameters} testid="detail-section-parameters">
          <pre className={code}>{parametersSchema}</pre>
        </DetailSection>
      )}
    </DetailDrawer>
  );
}
