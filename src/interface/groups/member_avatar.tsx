/*
 * Draws a member's round badge: the picture when there is an avatar source, otherwise the first
 * character of the name.
 */
import { mergeClasses } from '../design/merge_classes';
import { ResourceImage } from '../resources/images/resource_image';

interface MemberAvatarProps {
  /** The agent whose files hold the picture. */
  agentId?: string;
  spaceId?: string | null;
  avatar?: string;
  /** Its first character stands in for a missing picture. */
  name: string;
  className?: string;
}

export function MemberAvatar({ agentId, spaceId, avatar, name, className }: MemberAvatarProps) {
  // Array destructuring walks a string by code points, so a leading emoji stays whole where
  // name[0] would cut it in half. A blank name gives an empty badge.
  const [initial = ''] = name.trim();
  return (
    <span
      aria-hidden
      title={name}
      className={mergeClasses(
        `inline-flex size-avatar-sm shrink-0 select-none items-center justify-center overflow-hidden rounded-full
         bg-secondary font-medium text-2xs text-secondary-foreground`,
        className,
      )}
    >
      {avatar ? (
        <ResourceImage
          projectId={agentId}
          spaceId={spaceId}
          src={avatar}
          draggable={false}
          className="size-full object-cover"
        />
      ) : (
        initial
      )}
    </span>
  );
}
