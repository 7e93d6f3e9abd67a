type Turn = { role: string; content: string };

const isArabic = (text: string) => /\p{Script=Arabic}/u.test(text);

const words = {
  en: {
    noModel:
      "No language model is connected to this server, so I can't answer. Its README says how to connect one.",
    noSummary: 'No language model is connected that could sum this up.',
    senders: 'Messages from each:',
    you: 'You',
    replies: ['Sounds good!', 'Thank you!', "I'll let you know."],
  },
  ar: {
    noModel:
      'لا يوجد نموذج لغوي متصل بهذا الخادم، لذلك لا يمكنني الإجابة. يشرح ملف README كيفية توصيله.',
    noSummary: 'لا يوجد نموذج لغوي متصل لتلخيص هذه المحادثة.',
    senders: 'عدد الرسائل من كل شخص:',
    you: 'أنت',
    replies: ['حسنًا!', 'شكرًا لك!', 'سأخبرك لاحقًا.'],
  },
};

const wordsFor = (text: string) => words[isArabic(text) ? 'ar' : 'en'];

function countLines(lines: string[], language: string): string {
  const { noSummary, senders, you } =
    words[language === 'Arabic' ? 'ar' : 'en'];
  const counts = new Map<string, number>();
  for (const line of lines) {
    const [author = ''] = line.split(': ');
    const name = author === 'Me' ? you : author;
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  const list = [...counts].map(([name, count]) => `- ${name}: ${count}`);
  return [noSummary, '', `**${senders}**`, ...list].join('\n');
}

/** What can be had without a model. */
function answerTo([task, ...turns]: Turn[]): string {
  const last = turns.at(-1)?.content ?? '';
  const [, what, language = ''] =
    /^(Summarize|Translate|Suggest) .*?(?: in| into) (\w[\w ]*)\./.exec(
      task?.content ?? '',
    ) ?? [];
  if (!what) return wordsFor(last).noModel;
  const lines = last.split('\n').map((line) => JSON.parse(line) as string);
  switch (what) {
    case 'Summarize':
      return countLines(lines, language);
    case 'Translate':
      return lines.join('\n');
    default:
      return JSON.stringify(wordsFor(lines.at(-1) ?? '').replies);
  }
}

/**
 * Stands in for the assistant's providers where nobody has a key for them. It has no
 * model, says so, and answers in their form.
 */
export async function answerForAssistant(
  request: Request,
  { pathname }: URL,
): Promise<Response> {
  if (pathname.endsWith('/audio/transcriptions'))
    return Response.json({
      text: 'No language model is connected that could write this out.\nلا يوجد نموذج لغوي متصل لتحويل هذه الرسالة إلى نص.',
    });
  const { messages } = (await request.json()) as { messages: Turn[] };
  const message = { role: 'assistant', content: answerTo(messages) };
  return Response.json({ choices: [{ message, finish_reason: 'stop' }] });
}
