import { bridgeArrival } from './app/bridge.ts';
import { ROUTES } from './app/routes.ts';
import { showFirstLook } from './firstLook.ts';
import './styles/index.css';
import './app/shell/shell.css';

const endFirstLook = window.location.hash === ROUTES.BOOT ? await showFirstLook() : null;
const [{ start }] = await Promise.all([import('./start.tsx'), bridgeArrival()]);
await start();
endFirstLook?.();
