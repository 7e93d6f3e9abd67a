import type { MediaAnswer, MediaJobs, MediaOrder } from './mediaWorker';

type Result<Job extends keyof MediaJobs> = Awaited<ReturnType<MediaJobs[Job]>>;

export const startMediaWorker = () =>
  new Worker(new URL('./mediaWorker', window.location.href));

/** Has a worker do its only job, and ends it. */
export function besideThePage<Job extends keyof MediaJobs>(
  worker: Worker,
  job: Job,
  given: Parameters<MediaJobs[Job]>[0],
): Promise<Result<Job>> {
  const answer = new Promise<Result<Job>>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<MediaAnswer>) =>
      'error' in data
        ? reject(data.error)
        : resolve(data.result as Result<Job>);
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage({ job, given } satisfies MediaOrder);
  });
  return answer.finally(() => worker.terminate());
}
