/**
 * The application's name, also part of the window's first texts.
 */
export const app = {
  name: 'tessarin',
};
