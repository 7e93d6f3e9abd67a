/** As the application takes them: nothing else comes into an address below. */
const USERNAME = /^(?!.*\.\.)(?!\.)(?!.*\.$)[A-Za-z0-9._]{3,27}$/;

function usernameIn(address: string): string | null {
  const [, name = ''] = /\/u\/([^/]*)$/.exec(new URL(address).pathname) ?? [];
  try {
    const username = decodeURIComponent(name);
    return USERNAME.test(username) ? username : null;
  } catch {
    return null;
  }
}

/** Robots that pass for phones open no applications. They name a page of theirs. */
const isPhone = (request: Request): boolean =>
  /\bAndroid\b(?!.*\+http)/i.test(request.headers.get('user-agent') ?? '');

/** Opens the application, or the other address where it isn't installed. */
const intent = (username: string, otherwise: string | null): string =>
  [
    `intent://u/${username}#Intent`,
    'scheme=ovuwendral',
    'package=app.wendral',
    ...(otherwise
      ? [`S.browser_fallback_url=${encodeURIComponent(otherwise)}`]
      : []),
    'end',
  ].join(';');

// Leads on to the chat with a person whose link was opened. Hosted projects show
// pages of functions as plain text, so this has none.
Deno.serve(async (request) => {
  const username = usernameIn(request.url);
  if (!username)
    return new Response('This link leads to nobody.', { status: 404 });
  const download = Deno.env.get('DOWNLOAD_URL') || null;
  const site = Deno.env.get('BROWSER_BUILD_URL')?.replace(/\/+$/, '');
  const page = site ? `${site}/u/${username}` : null;
  const location = isPhone(request)
    ? intent(username, download ?? page)
    : (page ?? download);
  return location
    ? new Response(null, { status: 302, headers: { location } })
    : new Response(`Open Wendral on your phone and look for @${username}.`);
});
