/** More than are used in turn. */
const KEPT_STATEMENTS = 100;
/** Others may do their work when they are prepared. */
const CAN_REPEAT = /^\s*(select|insert|update|delete|with)\b/i;

type Binding<Statement> = {
  prepare(sql: string): Promise<Statement>;
  finalize(statement: Statement): Promise<void>;
};

/**
 * To prepare a statement and to let it go takes longer than many a question. So
 * those of a connection that come again are kept. The job leaves its statement
 * ready for the next one.
 */
export function keptStatements<Statement>(binding: Binding<Statement>) {
  const idle = new Map<string, Statement>();

  async function putBack(sql: string, statement: Statement): Promise<void> {
    if (!CAN_REPEAT.test(sql) || idle.has(sql))
      return binding.finalize(statement);
    idle.set(sql, statement);
    const [oldest] = idle;
    if (!oldest || idle.size <= KEPT_STATEMENTS) return;
    idle.delete(oldest[0]);
    await binding.finalize(oldest[1]);
  }

  return async <T>(
    sql: string,
    job: (statement: Statement) => Promise<T>,
  ): Promise<T> => {
    const kept = idle.get(sql);
    idle.delete(sql);
    const statement = kept ?? (await binding.prepare(sql));
    const result = await job(statement).catch(async (error: unknown) => {
      // After a failure this fails as well.
      await binding.finalize(statement).catch(() => undefined);
      throw error;
    });
    await putBack(sql, statement);
    return result;
  };
}
