import { Film, Image, type LucideIcon, Music } from 'lucide-react';
import type { ReactNode } from 'react';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import type { MediaKind } from '../../resources/media_types';
import { type BilingualText, useInLocale } from '../../texts/bilingual_text';
import '../links/chips.css';
import './web_media.css';

const KINDS: Record<MediaKind, { icon: LucideIcon; name: BilingualText }> = {
  image: { icon: Image, name: { zh: '图片', en: 'picture' } },
  video: { icon: Film, name: { zh: '视频', en: 'video' } },
  audio: { icon: Music, name: { zh: '音频', en: 'sound' } },
};

interface WebMediaProps {
  /** Addresses that hold their own content, as those of data do, ask nobody. */
  address: string;
  kind: MediaKind;
  children: ReactNode;
}

/**
 * Media that would be read from the web as soon as they are drawn wait for a click: whoever wrote the text may have
 * read what others have written, which told it to put what else it knows into the address. Give the component the
 * address as its key, too: a click is for that alone.
 */
export function WebMedia({ address, kind, children }: WebMediaProps) {
  const inLocale = useInLocale();
  const host = URL.canParse(address) ? new URL(address).host : '';
  const [isWanted, setWanted] = useKeptFlag(`web:${address}`, false);
  if (isWanted || host === '') return children;
  const { icon: Icon, name } = KINDS[kind];
  return (
    <button
      type="button"
      className="markdown-chip web-media"
      data-testid="held-web-media"
      title={address}
      onClick={(event) => {
        // The button may stand in a link, which nobody has asked for.
        event.preventDefault();
        event.stopPropagation();
        setWanted(true);
      }}
    >
      <Icon aria-hidden />
      <span>
        {inLocale({ zh: `点击后从 ${host} 加载${name.zh}`, en: `Load the ${name.en} from ${host}` })}
      </span>
    </button>
  );
}
