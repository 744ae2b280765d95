import type { SVGProps } from 'react';

/** Four tiles whose joints draw a "t". Takes the text's colour. */
export function BrandMark(props: SVGProps<SVGSVGElement>) {
  return (
    <svg viewBox="0 0 16 16" fill="currentColor" aria-hidden="true" {...props}>
      <path d="M1 3a2 2 0 0 1 2-2h2v4H1zM7 1h6a2 2 0 0 1 2 2v2H7zM7 7h8v4h-5a3 3 0 0 1-3-3zM1 7h4v1a5 5 0 0 0 5 5h5a2 2 0 0 1-2 2H3a2 2 0 0 1-2-2z" />
    </svg>
  );
}
