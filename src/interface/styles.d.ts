/**
 * Lets TypeScript accept imports of CSS files without knowing their content.
 */
declare module '*.css';
