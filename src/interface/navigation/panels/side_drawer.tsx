import { type ReactNode, useEffect } from 'react';
import { findOpener, returnFocusTo } from '../../design/focus_handover';
import { usePanelWidth } from './panel_hooks';
import { PanelResizer } from './panel_resizer';
import './side_drawer.css';

interface SideDrawerProps {
  panelId: string;
  widths: { usual: number; least: number; most: number; collapse: number };
  label: string;
  testid: string;
  /** As wide as the window allows, whatever width the user has given it. */
  isMaximized?: boolean;
  /** Closed; what it holds goes on unseen, and stays as large as it was. */
  isHidden?: boolean;
  header: ReactNode;
  children: ReactNode;
  onClose(): void;
}

/** A panel at the window's right edge, as wide as the user has drawn it. */
export function SideDrawer({
  panelId,
  widths,
  label,
  testid,
  isMaximized = false,
  isHidden = false,
  header,
  children,
  onClose,
}: SideDrawerProps) {
  const width = usePanelWidth(panelId, widths.usual);
  useEffect(() => {
    if (isHidden) return;
    const opener = findOpener();
    return () => returnFocusTo(opener);
  }, [isHidden]);
  return (
    <aside
      className="side-drawer"
      data-testid={testid}
      data-maximized={isMaximized}
      inert={isHidden}
      aria-label={label}
      style={isMaximized ? undefined : { width }}
    >
      {!isMaximized && (
        <PanelResizer
          panelId={panelId}
          side="left"
          defaultWidth={widths.usual}
          minWidth={widths.least}
          maxWidth={widths.most}
          collapseThreshold={widths.collapse}
          onCollapse={onClose}
        />
      )}
      <header>{header}</header>
      {children}
    </aside>
  );
}
