import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { CODE_WITHOUT_CERTIFICATES } from './signIn.ts';

/** Stands in for the directory's sign-in page, on this computer only; gives its address. */
export function serveSignInPage(): Promise<string> {
  const server = createServer((request, response) => {
    const state = new URL(request.url ?? '/', 'http://localhost').searchParams.get('state') ?? '';
    response.setHeader('Content-Type', 'text/html; charset=utf-8').end(page(state));
  });
  server.unref();
  return new Promise((resolve) => {
    server.listen(0, '127.0.0.1', () => resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`));
  });
}

const page = (state: string) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Sign in</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { display: grid; place-content: center; gap: 12px; min-height: 90vh; max-width: 320px; margin: auto; }
  h1 { margin: 0; font-size: 24px; }
  button { font: inherit; padding: 12px 16px; width: 100%; text-align: start; cursor: pointer; }
</style>
<h1>Pick an account</h1>
<p>This page stands in for your company's directory.</p>
<form action="/callback">
  <input type="hidden" name="state" value="${state.replace(/[^\w-]/g, '')}">
  <button name="code" value="ana">ana.ruiz@acme.example</button>
  <button name="code" value="${CODE_WITHOUT_CERTIFICATES}">An account without certificates</button>
</form>
</html>
`;
