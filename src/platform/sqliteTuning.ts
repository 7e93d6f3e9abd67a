import type { SqlRunner } from './sqlite.types';

/** The same connection, with its settings where it takes them. */
export async function tuned<Connection extends Pick<SqlRunner, 'execAsync'>>(
  connection: Connection,
  tuning?: string,
): Promise<Connection> {
  try {
    if (tuning) await connection.execAsync(tuning);
  } catch (error) {
    console.warn('[DB] Could not tune the connection:', error);
  }
  return connection;
}
