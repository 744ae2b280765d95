import { FileCode, FileText, Film, Folder, FolderOpen, Image, type LucideIcon, Music } from 'lucide-react';
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { mergeClasses } from '../../design/merge_classes';
import { type FileKind, fileKindOf } from './file_kinds';
import { isFolder } from './workspace_tree';

const ICONS: Readonly<Partial<Record<FileKind, LucideIcon>>> = {
  image: Image,
  video: Film,
  audio: Music,
  code: FileCode,
};

interface EntryIconProps {
  entry: TeamWorkspaceEntry;
  isOpen?: boolean;
  className?: string;
}

export function EntryIcon({ entry, isOpen = false, className }: EntryIconProps) {
  const FolderIcon = isOpen ? FolderOpen : Folder;
  const Icon = isFolder(entry) ? FolderIcon : (ICONS[fileKindOf(entry)] ?? FileText);
  return (
    <Icon aria-hidden className={mergeClasses('size-icon-xs shrink-0 text-muted-foreground', className)} />
  );
}
