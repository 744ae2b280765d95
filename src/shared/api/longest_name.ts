/** Whatever is longer is a document in the wrong field. Every screen that shows the name would have to draw it. */
export const LONGEST_NAME = 1000;
