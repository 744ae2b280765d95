// The types of the one part of the library that is loaded, as the whole library declares them. That part is the library's
// own and may change with any release, so package.json names one exact version.
export { Connection } from 'puppeteer-core';
