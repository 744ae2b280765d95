/** What services say last in an answer, by protocol. */
const LAST = /^data:\s*(\[DONE\]|\{\s*"type":\s*"(message_stop|response\.(completed|incomplete|failed))")/;
/** Services that close the connection themselves do it at once, and the next question can use it again. */
const GRACE_MS = 300;

/** Ends an answer soon after its last event: some services leave the connection open, for half an hour and more. */
export function endWithLastEvent(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  const decoder = new TextDecoder();
  let line = '';
  let timer: NodeJS.Timeout | undefined;
  const ender = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      controller.enqueue(chunk);
      const lines = (line + decoder.decode(chunk, { stream: true })).split('\n');
      line = lines.pop() ?? '';
      if (lines.some((whole) => LAST.test(whole)))
        timer ??= setTimeout(() => controller.terminate(), GRACE_MS);
    },
    flush: () => clearTimeout(timer),
  });
  return body.pipeThrough(ender);
}
