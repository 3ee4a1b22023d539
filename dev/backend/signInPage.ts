import { CODE_WITHOUT_CERTIFICATES } from './signIn.ts';

/** Simulates the sign-in page of the company's directory. */
export async function showSignInPage({ url }: Request): Promise<Response> {
  const state = new URL(url).searchParams.get('state') ?? '';
  return new Response(page(state), { headers: { 'Content-Type': 'text/html; charset=utf-8' } });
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
