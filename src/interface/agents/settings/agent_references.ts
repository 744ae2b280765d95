/*
 * Turns the id of a skill, tool or role model into the label, text and source note that a settings
 * list can show. An id counts as broken when it has neither a complete record nor, for a tool, a
 * known bilingual name.
 */
import type { AgentReference } from '../../../shared/api/agent_records';
import { toolBilingualName, toolDisplayName } from '../../messages/names/tool_names';
import type { SettingsTexts } from './settings_texts';

/** Something that an agent refers to, as far as anybody knows it. */
interface ShownReference {
  id: string;
  label: string;
  value: string;
  note: string;
  isBroken: boolean;
}

/**
 * Fits an id whose scope is followed by /core/, /core. or .core:, but not one that ends in /core.
 */
const CORE = /^@tessarin(?:\/core[/.]|\.core:)/;

/** `@maker/package_name` in plain words. */
const readableSource = (source: string) =>
  source.replace(/@([^\s/]+)\/([^\s/]+)/g, '$1 $2').replace(/[_.]/g, ' ');

export function describeReference(
  id: string,
  kind: 'skill' | 'tool' | 'roleModel',
  references: readonly AgentReference[],
  texts: SettingsTexts,
): ShownReference {
  // A record whose name or source is blank is passed over, as if it were missing.
  const found = references.find(
    (reference) =>
      reference.id === id && reference.kind === kind && reference.name?.trim() && reference.source?.trim(),
  );
  const bilingual = kind === 'tool' ? toolBilingualName(id) : undefined;
  if (!found && !bilingual) {
    return { id, label: texts.broken, value: toolDisplayName(id), note: texts.brokenHint, isBroken: true };
  }
  const { name = '', nameZh, nameEn, source = '', description } = found ?? {};
  // The record's pair of names wins over the tool's own, and half a pair is not enough: with only
  // nameEn set the choice falls to bilingual, then to name.
  const label =
    nameZh && nameEn
      ? `${nameZh} · ${nameEn}`
      : bilingual
        ? `${bilingual.zh} · ${bilingual.en}`
        : name.startsWith('@')
          ? toolDisplayName(name)
          : name;
  const from = CORE.test(id) ? texts.core : readableSource(source) || texts.installed;
  return { id, label, value: description || texts.noDescription, note: texts.source + from, isBroken: false };
}
