export function serveApplication(settings: {
  folder: string;
  port: number;
  backendUrl: string;
}): Promise<{ url: string; close(): void }>;
