import { Component, createRef, type ReactNode } from 'react';
import { notePlace } from '../../shared/kept_place';
import { scrollContainerOf } from '../design/scroll_container';

interface KeptTextProps {
  text: string;
  className?: string;
  children: ReactNode;
}

/** Shows a file that others write: when its text changes, the user goes on reading, and has selected, the same words. */
export class KeptText extends Component<KeptTextProps> {
  private readonly root = createRef<HTMLDivElement>();

  override getSnapshotBeforeUpdate({ text }: KeptTextProps): (() => void) | null {
    const root = this.root.current;
    const scroller = root && scrollContainerOf(root);
    return scroller && text !== this.props.text ? notePlace(root, scroller) : null;
  }

  override componentDidUpdate(_props: KeptTextProps, _state: unknown, goBack: (() => void) | null): void {
    goBack?.();
  }

  override render(): ReactNode {
    const { className = 'contents', children } = this.props;
    return (
      <div ref={this.root} className={className}>
        {children}
      </div>
    );
  }
}
