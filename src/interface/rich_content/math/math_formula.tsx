import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { reachableScroller } from '../elements/reachable_scroller';
import type { typesetFormula } from './typesetter';

type Typeset = typeof typesetFormula;

/** Kept once it is loaded, so that later formulas are set before they first show. */
let typeset: Typeset | null = null;

async function loadTypesetter(): Promise<Typeset> {
  typeset ??= (await import('./typesetter')).typesetFormula;
  return typeset;
}

interface MathFormulaProps {
  text: string;
  isDisplay: boolean;
}

export function MathFormula({ text, isDisplay }: MathFormulaProps) {
  const place = useRef<HTMLSpanElement>(null);
  const [isReady, setIsReady] = useState(typeset !== null);
  const [hasFailed, setHasFailed] = useState(false);

  useEffect(() => {
    if (!isReady)
      loadTypesetter().then(
        () => setIsReady(true),
        () => setHasFailed(true),
      );
  }, [isReady]);

  useLayoutEffect(() => {
    if (!isReady || !place.current) return;
    typeset?.(text, place.current, isDisplay);
    // For the styles of the block around. They can't ask what it holds: that is asked again with every word written.
    place.current.closest('.markdown > *')?.toggleAttribute('data-formula', true);
  }, [text, isDisplay, isReady]);

  return (
    <span
      ref={isDisplay ? reachableScroller : undefined}
      className="math-formula"
      dir="ltr"
      data-display={isDisplay || undefined}
      // For copies.
      data-formula-source={text}
    >
      {hasFailed ? <code>{text}</code> : <span ref={place} />}
    </span>
  );
}
