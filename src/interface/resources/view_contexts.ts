import { createContext, useContext, useMemo } from 'react';
import type { ResourceQuote } from './resource_quote';

/** Takes what the user quotes into the composer of the screen. */
interface MessageQuoteScope {
  quoteResource(resource: ResourceQuote): void;
}

type GetQuoteScope = () => MessageQuoteScope | null | undefined;

const QuoteScopeContext = createContext<GetQuoteScope | null>(null);

/** A screen gives everything inside a way to its composer, which is asked for at each quote. */
export const MessageQuoteScopeProvider = QuoteScopeContext.Provider;

/** Null where nothing can be quoted. */
export function useMessageQuoteScope(): MessageQuoteScope | null {
  const getScope = useContext(QuoteScopeContext);
  return useMemo(
    () => getScope && { quoteResource: (resource) => getScope()?.quoteResource(resource) },
    [getScope],
  );
}

/** An image in the gallery of its region. */
export interface ImagePreviewEntry {
  /** Unique within the region. */
  id: string;
  src: string;
  alt?: string;
  caption?: string;
  fileName?: string;
  attachmentId?: string;
  sessionId?: string;
  projectId?: string;
  path?: string;
  turnId?: string;
  spaceId?: string;
}

export interface ImagePreviewContext {
  /** The gallery shows its images in the order of their elements. */
  register(entry: ImagePreviewEntry, element?: Element | null): void;
  unregister(id: string): void;
  /** The trigger gets the focus back in the end. */
  open(id: string, trigger: HTMLElement | null): void;
}

const PreviewContext = createContext<ImagePreviewContext | null>(null);

export const ImagePreviewProvider = PreviewContext.Provider;

/** Null outside of a region with a gallery; images then open no preview. */
export const useImagePreviewContext = (): ImagePreviewContext | null => useContext(PreviewContext);
