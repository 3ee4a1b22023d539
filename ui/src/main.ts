import { ROUTES } from './app/routes.ts';
import { showFirstLook } from './firstLook.ts';
import './styles/index.css';
import './app/shell/shell.css';

const endFirstLook = window.location.hash === ROUTES.BOOT ? await showFirstLook() : null;
const { start } = await import('./start.tsx');
await start();
endFirstLook?.();
