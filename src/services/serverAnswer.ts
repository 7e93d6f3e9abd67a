import { t } from '../i18n';
import { inReadersWords } from './serverWords';

/** Its message is the text to show. */
export class ServerError extends Error {
  constructor(
    message: string,
    /** The server refused; otherwise it was not reached, and a retry may help. */
    readonly refused: boolean,
    options?: ErrorOptions,
  ) {
    super(message, options);
    this.name = 'ServerError';
  }
}

type Answer<Data> =
  | { error: null; data: Data; status: number }
  | { error: { message: string; code?: string }; status: number };

/** What a table or procedure answered, or its refusal as an error to show. */
export function answerOf<Data>(answer: Answer<Data>): Data {
  const { error, status } = answer;
  if (error === null) return answer.data;
  // Only the server gives codes; what has none was said by the way there.
  const refused = status > 0 && Boolean(error.code);
  throw new ServerError(
    refused ? inReadersWords(error.message) : t('people', 'serverUnreachable'),
    refused,
    { cause: error },
  );
}
