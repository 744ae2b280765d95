// The types of the one part of the library that is loaded, as the whole library declares them.
export { Connection } from 'puppeteer-core';
