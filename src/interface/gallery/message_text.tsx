import { useEffect, useState } from 'react';
import { Button } from '../design/button';
import { Markdown } from '../rich_content/markdown/markdown';
import sample from './message_sample.md?raw';

const CHUNK = 24;
const CHUNK_MS = 60;

/** Everything that a message can hold, as it stands and as it streams in. */
export function MessageText() {
  const [length, setLength] = useState(sample.length);
  const isStreaming = length < sample.length;

  useEffect(() => {
    if (!isStreaming) return;
    const timer = setTimeout(() => setLength((shown) => shown + CHUNK), CHUNK_MS);
    return () => clearTimeout(timer);
  });

  return (
    <section className="gallery-section">
      <h2>Message text</h2>
      <div className="gallery-rows" style={{ maxWidth: 760 }}>
        <Button variant="outline" size="sm" onClick={() => setLength(0)}>
          Stream it
        </Button>
        <Markdown text={sample.slice(0, length)} streaming={isStreaming} streamId="sample" />
      </div>
    </section>
  );
}
