/** The browser's window for files; none when the person backs out. */
export async function chooseFiles(
  accept: string,
  limit: number,
): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = limit > 1;
  return new Promise((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])].slice(0, limit));
    input.oncancel = () => resolve([]);
    input.click();
  });
}
