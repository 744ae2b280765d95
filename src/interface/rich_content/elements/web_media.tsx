import { Image } from 'lucide-react';
import { createContext, type ReactNode, useContext } from 'react';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { useInLocale } from '../../texts/bilingual_text';
import '../links/chips.css';
import './web_media.css';

/**
 * Whether pictures from the web wait for a click. Whoever wrote the text may have read what others have written, which
 * told it to put what else it knows into a picture's address. Only a conversation can tell that nothing was read.
 */
export const HeldWebMedia = createContext(true);

interface WebMediaProps {
  /** Addresses that hold their own content, as those of data do, ask nobody. */
  address: string;
  children: ReactNode;
}

/** What is read from the web as soon as it is drawn. Give it the address as its key, too: a click is for that alone. */
export function WebMedia({ address, children }: WebMediaProps) {
  const inLocale = useInLocale();
  const host = URL.canParse(address) ? new URL(address).host : '';
  const isHeld = useContext(HeldWebMedia);
  // What was drawn before has been asked for already.
  const [isWanted, setWanted] = useKeptFlag(`web:${address}`, !isHeld);
  if (isWanted || host === '') return children;
  return (
    <button
      type="button"
      className="markdown-chip web-media"
      data-testid="held-web-media"
      title={address}
      onClick={() => setWanted(true)}
    >
      <Image aria-hidden />
      <span>{inLocale({ zh: `点击后从 ${host} 加载图片`, en: `Load the picture from ${host}` })}</span>
    </button>
  );
}
