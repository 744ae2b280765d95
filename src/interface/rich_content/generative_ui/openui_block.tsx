/*
 * Draws the value that a message's markup gives to `root`. The text is read into a tree of values
 * again whenever it or its openness changes, and `renderNode` walks that tree, wrapping each card
 * in a boundary of its own. Cards are handed `renderNode` too, so that they can draw what is
 * nested in their props.
 */
import { Component, type ReactNode, useMemo } from 'react';
import { openUiLibrary } from './openui_library';
import './openui.css';
import { isOpenUiElement, type OpenUiValue, readOpenUiRoot } from './openui_element';

/** A card that fails doesn't take the message with it. */
class CardBoundary extends Component<{ children: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    return this.state.hasFailed ? null : this.props.children;
  }
}

function renderNode(node: OpenUiValue): ReactNode {
  if (node === null) return null;
  // Booleans are turned into words here, because React would draw nothing for a bare `true` or
  // `false`.
  if (typeof node !== 'object') return String(node);
  if (!isOpenUiElement(node)) return node.map((item, index) => <span key={index}>{renderNode(item)}</span>);
  const { component: Card } = node.definition;
  return (
    <CardBoundary>
      <Card props={node.props} renderNode={renderNode} />
    </CardBoundary>
  );
}

interface OpenUiBlockProps {
  text: string;
  /** More of it is to come. */
  isOpen?: boolean;
}

/** Cards that a message describes in markup of its own. */
export default function OpenUIBlock({ text, isOpen = false }: OpenUiBlockProps) {
  const root = useMemo(() => readOpenUiRoot(text, openUiLibrary, isOpen), [text, isOpen]);
  return (
    <div className="openui-block" data-testid="markdown-openui">
      <div data-testid="openui-preview">{renderNode(root)}</div>
    </div>
  );
}
