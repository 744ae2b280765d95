import { Button } from '../../design/button';
import { useInLocale } from '../../texts/bilingual_text';

/** In the place of a page that must not run beside those on show. */
export function PausedPage({ onShow }: { onShow(): void }) {
  const inLocale = useInLocale();
  return (
    <div className="plugin-renderer-note" role="status" data-testid="plugin-renderer-paused">
      <p>
        {inLocale({
          zh: '可以联网的页面不与插件页面同时运行，以免插件读到的内容外泄。',
          en: 'Pages that reach the network don’t run beside those of extensions, which know your files.',
        })}
      </p>
      <Button variant="outline" size="sm" onClick={onShow}>
        {inLocale({ zh: '显示此页面', en: 'Show this page' })}
      </Button>
    </div>
  );
}
