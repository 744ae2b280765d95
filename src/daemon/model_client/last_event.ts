/** What services say last in an answer, by protocol. */
const LAST = /^data:\s*(\[DONE\]|\{\s*"type":\s*"(message_stop|response\.(completed|incomplete|failed))")/;
const LINE_END = 10;

/** Ends an answer with its last event: some services leave the connection open after it, for half an hour and more. */
export function endWithLastEvent(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  const decoder = new TextDecoder();
  let line = '';
  const ender = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      controller.enqueue(chunk);
      const lines = (line + decoder.decode(chunk, { stream: true })).split('\n');
      line = lines.pop() ?? '';
      if (!lines.some((whole) => LAST.test(whole))) return;
      // The blank line that closes an event may not have come yet.
      controller.enqueue(Uint8Array.of(LINE_END, LINE_END));
      controller.terminate();
    },
  });
  return body.pipeThrough(ender);
}
