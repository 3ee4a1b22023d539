/** Shown instead of a page that cannot be loaded. It does not refer to any files, because these may be missing. */
const FAILURE_NOTICE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="color-scheme" content="dark light">
<title>Orvex Client</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #050a14; color: #9ca3b0;
    font: 15px/1.5 Cantarell, system-ui, sans-serif }
  main { max-width: 34rem; padding: 2rem; text-align: center; text-wrap: balance }
  h1 { color: #ffffff; font-size: 1.25rem; line-height: 1.3 }
  @media (prefers-color-scheme: light) {
    body { background: #ecf1f5; color: #404f5c }
    h1 { color: #0b1b26 }
  }
</style>
<body data-window-drag>
<main>
  <h1>Orvex Client could not load its interface</h1>
  <p>This usually means an update was still finishing when the app restarted.</p>
  <p>Close Orvex Client and open it again. If it keeps happening, reinstall the client.</p>
</main>
</html>`;

export const FAILURE_NOTICE_URL = `data:text/html;charset=utf-8,${encodeURIComponent(FAILURE_NOTICE)}`;
