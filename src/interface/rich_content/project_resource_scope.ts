import { createContext, useContext } from 'react';

/** The place to which the relative links and media of a message belong. */
export interface ProjectResourceScope {
  projectId?: string;
  sessionId?: string;
  turnId?: string;
  spaceId?: string;
  /** The folder from which bare relative paths lead. */
  baseDir?: string;
}

const ScopeContext = createContext<ProjectResourceScope | null>(null);

/** A screen gives its scope to everything inside; an inner provider hides the outer one. */
export const ProjectResourceScopeProvider = ScopeContext.Provider;

export function useProjectResourceScope(): ProjectResourceScope | null {
  return useContext(ScopeContext);
}
