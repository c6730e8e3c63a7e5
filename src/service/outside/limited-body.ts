/** The whole body of an answer; nothing when it is longer than this. */
export async function limitedBody(response: Response, mostBytes: number): Promise<Buffer | undefined> {
  const reader = response.body?.getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  for (let read = await reader?.read(); read && !read.done; read = await reader?.read()) {
    length += read.value.length;
    if (length > mostBytes) return reader?.cancel().then(() => undefined);
    chunks.push(read.value);
  }
  return Buffer.concat(chunks);
}
