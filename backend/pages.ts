/** What stands at each address, and the setting that names the real one. */
const PAGES = new Map([
  ['terms-of-use', ['The terms of use', 'EXPO_PUBLIC_WEBSITE']],
  ['privacy-policy', ['The privacy policy', 'EXPO_PUBLIC_WEBSITE']],
  ['download', ['The download for Android phones', 'EXPO_PUBLIC_WEBSITE']],
  ['store', ['Wendral on Google Play', 'EXPO_PUBLIC_PLAY_STORE']],
  ['wendral.app', ['Wendral on Instagram', 'EXPO_PUBLIC_INSTAGRAM']],
  ['facebook', ['Wendral on Facebook', 'EXPO_PUBLIC_FACEBOOK']],
]);

const page = (title: string, setting: string) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
:root { color-scheme: light dark }
body { display: grid; place-content: center; min-height: 100vh; margin: 0 1.5rem; font: 1rem/1.5 system-ui, sans-serif; background: light-dark(#f5f5f7, #1a1b22); color: light-dark(#14151a, #ecedf2) }
main { max-width: 24rem; padding: 2rem; border-radius: 1.25rem; background: light-dark(#fff, #24252e) }
h1 { margin: 0 0 .5rem; font-size: 1.4rem; line-height: 1.3 }
p { margin: 0; color: light-dark(#5f6270, #a9abb8) }
code { color: light-dark(#3a36db, #a9a7ff); overflow-wrap: anywhere }
</style>
<main>
<h1>${title}</h1>
<p>This machine has only this page in its place. A build for others names the real one in <code>${setting}</code>.</p>
</main>
</html>`;

/** Stands in for the pages outside that the application leads to. */
export function answerForPages(pathname: string): Response {
  const [title, setting] = PAGES.get(pathname.slice('/pages/'.length)) ?? [];
  if (!title || !setting) return new Response('Not found', { status: 404 });
  return new Response(page(title, setting), {
    headers: { 'content-type': 'text/html; charset=utf-8' },
  });
}
