import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../design/design.css';
import { registerMessages } from '../texts/message_formatter';
import { Gallery } from './gallery';

registerMessages('zh-CN', { common: { close: '关闭' } });

const page = document.getElementById('app');
if (!page) throw new Error('The page has no element "app".');
if (location.hash === '#dark') document.documentElement.classList.add('dark');
createRoot(page).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
);
