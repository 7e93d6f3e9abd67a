import { Refusal } from '../_shared/serve.ts';
import type { Question } from './question.ts';

/** Phones wait for a minute. */
const PATIENCE_MS = 50_000;

type Provider = { name: string; url: string; key: string; model: string };

type Completion = {
  choices?: { message?: { content?: unknown }; finish_reason?: unknown }[];
};

const setting = (name: string, fallback = '') => Deno.env.get(name) || fallback;

const groqUrl = (path: string) =>
  `${setting('GROQ_URL', 'https://api.groq.com')}/openai/v1/${path}`;

/** Those that there is a key for. The first is asked first. */
function listProviders(): Provider[] {
  const geminiUrl = setting(
    'GEMINI_URL',
    'https://generativelanguage.googleapis.com',
  );
  return [
    {
      name: 'Groq',
      url: groqUrl('chat/completions'),
      key: setting('GROQ_API_KEY'),
      model: setting('GROQ_MODEL', 'openai/gpt-oss-120b'),
    },
    {
      name: 'Gemini',
      url: `${geminiUrl}/v1beta/openai/chat/completions`,
      key: setting('GEMINI_API_KEY'),
      model: setting('GEMINI_MODEL', 'gemini-flash-latest'),
    },
  ].filter(({ key }) => key);
}

/** Before anything is counted. */
export function requireProvider(isVoice: boolean): void {
  if (listProviders().length === 0)
    throw new Refusal('The assistant is not switched on.', 503);
  if (isVoice && !setting('GROQ_API_KEY'))
    throw new Refusal("Voice messages can't be written out yet.", 503);
}

/**
 * Null when there is no answer. The log learns why, but not from errors or answers:
 * these may repeat what was asked.
 */
async function post<Answer>(
  { name, url, key }: Omit<Provider, 'model'>,
  body: string | FormData,
  patience: number,
): Promise<Answer | null> {
  let status: number | undefined;
  try {
    const response = await fetch(url, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${key}`,
        ...(typeof body === 'string' && { 'content-type': 'application/json' }),
      },
      body,
      signal: AbortSignal.timeout(patience),
    });
    status = response.status;
    if (response.ok) return (await response.json()) as Answer;
  } catch {
    // Like a refusal.
  }
  console.error(`${name} gave no answer (${status ?? 'not reached'})`);
  return null;
}

/** The first answer that is of use. */
export async function ask(question: Question): Promise<string> {
  const providers = listProviders();
  for (const provider of providers) {
    const body = JSON.stringify({
      model: provider.model,
      messages: question.turns,
      max_tokens: question.longestAnswer,
      reasoning_effort: 'low',
    });
    const patience = PATIENCE_MS / providers.length;
    const answer = await post<Completion>(provider, body, patience);
    const { message, finish_reason } = answer?.choices?.[0] ?? {};
    const text = typeof message?.content === 'string' ? message.content : '';
    const isWhole = finish_reason === 'stop' || !question.mustBeWhole;
    if (text.trim() && isWhole) return text.trim();
  }
  throw new Refusal(
    'The assistant is unavailable right now. Please try again.',
    503,
  );
}

/** The model finds out which language is spoken. */
export async function writeOut(
  recording: Blob,
): Promise<{ text: string; minutes: number }> {
  const form = new FormData();
  form.set('file', recording, 'voice.m4a');
  form.set('model', setting('GROQ_VOICE_MODEL', 'whisper-large-v3'));
  // Otherwise it doesn't say how long the recording was.
  form.set('response_format', 'verbose_json');
  const groq = {
    name: 'Groq',
    url: groqUrl('audio/transcriptions'),
    key: setting('GROQ_API_KEY'),
  };
  const answer = await post<{ text?: unknown; duration?: unknown }>(
    groq,
    form,
    PATIENCE_MS,
  );
  if (typeof answer?.text === 'string')
    return {
      text: answer.text.trim(),
      minutes: Math.ceil(Number(answer.duration) / 60) || 0,
    };
  throw new Refusal('Could not transcribe this voice message right now.', 503);
}
