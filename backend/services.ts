import { answerForAssistant } from './assistantProvider';
import { readCatalog } from './catalog';
import type { ChannelLimits } from './channelLimits';
import { computerPage } from './computer/page';
import type { Database } from './database';
import { Functions } from './functions';
import { GifProvider } from './gifs/gifProvider';
import { Jobs } from './jobs';
import { NfcField } from './nfcField';
import { mapTile } from './mapTile';
import { makeOlderAccount } from './olderAccounts';
import { answerForPages } from './pages';
import { PhoneCodes } from './phoneCodes';
import { PushRelay } from './pushRelay';
import { Realtime } from './realtime';
import { Rest } from './rest';
import { SignIn } from './signIn';
import type { SignInSettings } from './signInSettings';
import { sql } from './sql';
import { Storage } from './storage';
import type { Tokens } from './tokens';
import { Users } from './users';
import { answerForVideos } from './videos/videoService';
import type { Handler, WebServer } from './webServer';

type Setting = {
  database: Database;
  tokens: Tokens;
  web: WebServer;
  filesFolder: string;
  functionsFolder: string;
  signIn: SignInSettings;
  channelLimits: ChannelLimits;
  rareJobs: boolean;
  log: (line: string) => void;
};

/** Starts every service on the open database, and says who answers what. */
export async function startServices({
  database,
  tokens,
  web,
  filesFolder,
  functionsFolder,
  signIn: settings,
  channelLimits,
  rareJobs,
  log,
}: Setting): Promise<{ handler: Handler; stop(): void }> {
  const codes = new PhoneCodes(database, settings, log);
  const signIn = new SignIn(new Users(database), tokens, codes, settings);
  const rest = new Rest(database, tokens, await readCatalog(database));
  const realtime = new Realtime(database, tokens, channelLimits, log);
  const storage = new Storage(database, tokens, filesFolder);
  const pushRelay = new PushRelay();
  const gifProvider = new GifProvider();
  const nfcField = new NfcField();
  const jobs = new Jobs(database, web.url, { rareJobs, log });

  const functions = new Functions(functionsFolder, {
    SUPABASE_URL: web.url,
    SUPABASE_SECRET_KEYS: JSON.stringify({ default: tokens.secretKey }),
    PUSH_RELAY_URL: web.url,
    DOWNLOAD_URL: `${web.url}/pages/download`,
    ...(!process.env.GIPHY_API_KEY && {
      GIPHY_API_KEY: 'local',
      GIPHY_URL: web.url,
    }),
    ...(!process.env.GROQ_API_KEY &&
      !process.env.GEMINI_API_KEY && {
        GROQ_API_KEY: 'local',
        GROQ_URL: web.url,
      }),
  });
  // Where jobs look up how to reach the functions.
  await database.run(sql`
    insert into vault.secrets (name, secret)
    values ('project_url', ${web.url}), ('service_role_key', ${tokens.secretKey})
    on conflict (name) do update set secret = excluded.secret`);

  await storage.start();
  await realtime.start(web.server);
  await jobs.start();

  async function makeAdministrator(phone: string): Promise<Response> {
    const found = await database.run(sql`
      insert into private.app_admins select id from auth.users where phone = ${phone}
      on conflict (user_id) do update set user_id = excluded.user_id
      returning user_id`);
    return found.length > 0
      ? new Response('An administrator now.\n')
      : new Response('Nobody has this number.\n', { status: 404 });
  }

  /** For the person at this machine, and for tests. */
  async function answerLocally(request: Request, url: URL): Promise<Response> {
    const [, , what, which = ''] = url.pathname.split('/');
    switch (what) {
      case 'codes': {
        const code = codes.newest(which);
        return new Response(code ?? '', { status: code ? 200 : 404 });
      }
      case 'pushes':
        return pushRelay.list();
      case 'jobs':
        return jobs.answer(decodeURIComponent(which));
      case 'older-account':
        return Response.json(await makeOlderAccount(database));
      case 'computer':
        return computerPage(which);
      case 'admins':
        return request.method === 'POST'
          ? makeAdministrator(which)
          : new Response('Use POST.', { status: 405 });
      case 'dump':
        return new Response(await database.dump());
      default:
        return new Response('Not found', { status: 404 });
    }
  }

  async function route(request: Request): Promise<Response> {
    const url = new URL(request.url);
    switch (url.pathname.split('/')[1]) {
      case 'rest':
        return rest.answer(request, url);
      case 'auth':
        return signIn.answer(request, url);
      case 'storage':
        return storage.answer(request, url);
      case 'realtime':
        return realtime.answer(request, url);
      case 'functions':
        return functions.answer(request, url);
      case '--':
        return pushRelay.send(request);
      case 'v1':
        return gifProvider.search(url);
      case 'gifs':
        return gifProvider.picture(url.pathname.split('/')[2] ?? '');
      case 'openai':
        return answerForAssistant(request, url);
      case 'tiles':
        return mapTile(url.pathname);
      case 'pages':
        return answerForPages(url.pathname);
      case 'videos':
        return answerForVideos(url);
      case 'nfc':
        return nfcField.touch(request);
      case 'pushes':
        return pushRelay.answer(request, url);
      case 'local':
        return answerLocally(request, url);
      default:
        return new Response('Not found', { status: 404 });
    }
  }

  return {
    async handler(request) {
      try {
        return await route(request);
      } catch (error) {
        // A broken percent sign or JSON.
        if (error instanceof URIError || error instanceof SyntaxError)
          return Response.json({ message: error.message }, { status: 400 });
        const { pathname } = new URL(request.url);
        log(`${request.method} ${pathname} failed: ${String(error)}`);
        return Response.json({ message: 'Internal error' }, { status: 500 });
      }
    },
    stop() {
      jobs.stop();
      realtime.stop();
    },
  };
}
