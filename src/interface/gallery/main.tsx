/*
 * Starts the gallery page: it needs an element with the id app, starts the locale before the first
 * render, and reads #dark from the address once.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../design/design.css';
import { startLocale } from '../stores/locale_store';
import { Gallery } from './gallery';

const page = document.getElementById('app');
if (!page) throw new Error('The page has no element "app".');
startLocale();
if (location.hash === '#dark') document.documentElement.classList.add('dark');
createRoot(page).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
);
