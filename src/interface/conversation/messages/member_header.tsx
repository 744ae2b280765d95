/*
 * Draws a toggle and, while the message is folded, a bar below it that unfolds it too. The folded
 * state belongs to the caller: both buttons only report what is wanted, and the look changes when
 * the new value comes back as a prop.
 */
import { useMessages } from '../../texts/message_formatter';
import './member_header.css';

interface MemberHeaderProps {
  memberId: string;
  /** Left out where the place says already whose messages these are. */
  label?: string;
  isCollapsed: boolean;
  /**
   * Gets the state that is wanted, not the present one: the toggle passes the opposite of
   * isCollapsed, the bar false, as it is there only while folded.
   */
  onCollapsedChange(isCollapsed: boolean): void;
}

/** Names the member of whom a message is, and folds the message. */
export function MemberHeader({ memberId, label, isCollapsed, onCollapsedChange }: MemberHeaderProps) {
  const translate = useMessages();
  const collapse = translate('chat.collapse');
  return (
    <>
      <div className="member-header">
        {label && <span>{label}</span>}
        <button
          type="button"
          aria-expanded={!isCollapsed}
          data-testid={`member-collapse-toggle-${memberId}`}
          onClick={() => onCollapsedChange(!isCollapsed)}
        >
          {isCollapsed ? translate('chat.expand') : collapse}
        </button>
      </div>
      {isCollapsed && (
        <button
          type="button"
          className="member-bar"
          data-testid={`member-collapsed-bar-${memberId}`}
          onClick={() => onCollapsedChange(false)}
        >
          {label ?? collapse}
          <small>{translate('chat.clickToExpand')}</small>
        </button>
      )}
    </>
  );
}
