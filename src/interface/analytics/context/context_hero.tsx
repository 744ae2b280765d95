/*
 * Draws the top of the context analytics: a heading row with the latest model, a cache badge and
 * the scope controls, then four figure cards. The numbers come worked out in `view`; the code here
 * picks texts, colours and fallbacks for them. It keeps no state of its own: a choice goes out
 * through `onSelectSession`, and the parent answers with a new `selectedSession` and a `view`
 * built for it.
 */
import { Badge, type BadgeProps } from '../../design/badge';
import { ChoiceButtons } from '../../design/choice_buttons';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { useFormats } from '../../texts/formats';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import { useProviderName } from '../parts/provider_name';
import { ShareBar } from '../parts/share_bar';
import { type ContextTexts, useContextTexts } from './context_texts';
import type { ContextView, WindowStatus } from './context_view';

/**
 * Typed as a full record, so a new `WindowStatus` doesn't compile until it has a colour here.
 */
const statusVariants: Readonly<Record<WindowStatus, BadgeProps['variant']>> = {
  full: 'destructive',
  high: 'warning',
  healthy: 'success',
  unknown: 'secondary',
};

/**
 * Both bounds are inclusive and the higher is tested first: 0.8 is success, 0.79 and 0.5 are
 * warning, 0.49 is destructive. The caller turns a missing rate into 0, which gets the last tone
 * on a bar with no share.
 */
function hitRateTone(rate: number): string {
  if (rate >= 0.8) return 'bg-success';
  return rate >= 0.5 ? 'bg-warning' : 'bg-destructive';
}

/**
 * Takes `nameProvider` as an argument because it comes from a hook, which this plain function may
 * not call itself.
 */
function describeModel(
  { latestCall }: ContextView,
  texts: ContextTexts,
  nameProvider: ReturnType<typeof useProviderName>,
): string {
  if (!latestCall) return texts.noModel;
  // `||` rather than `??`, so that an empty name or model id also gets its fallback text and
  // neither side of the `>` stays blank.
  return `${nameProvider(latestCall.providerName) || texts.unknownProvider} > ${latestCall.modelId || texts.unknownModel}`;
}

interface ContextHeroProps {
  view: ContextView;
  selectedSession: string | null;
  /**
   * Null stands for all sessions together.
   */
  onSelectSession(sessionId: string | null): void;
}

/**
 * The scope is read from `view` and not worked out from `selectedSession`, so the heading and the
 * switch agree with the figures below them.
 */
export function ContextHero({ view, selectedSession, onSelectSession }: ContextHeroProps) {
  const texts = useContextTexts();
  const nameProvider = useProviderName();
  const { formatCount, formatCompactCount, formatPercent } = useFormats();
  const { scope, sessions, cache, currentInput, contextWindow, windowStatus, room } = view;
  // Decides the badge, and also the hint of the last card: a null `cache.written` reads as not
  // reported while no request has reported its cache, but as 0 once one has.
  const isReported = cache.reportedRequests > 0;

  function windowHint() {
    // Catches a window of 0 as well as a missing one, which keeps the division below from yielding
    // Infinity or NaN.
    if (!contextWindow) {
      return (
        <span data-testid="context-window-limit-hint">
          {view.isAggregated ? texts.windowAggregated : texts.windowMissing}
        </span>
      );
    }
    // With 50,000 tokens in a window of 200,000 the share passed on is 0.25.
    const used = texts.used(formatPercent(currentInput / contextWindow));
    // Compared with null because 0 is a real answer: a room of 0 is still shown, and only an
    // unknown one is left out.
    return room === null ? used : used + texts.roomFor(formatCount(room));
  }

  return (
    <section data-testid="context-analytics-hero" className="flex flex-col gap-card-gap">
      <div className="flex flex-wrap items-center gap-item-gap">
        <h2 className="mr-item-gap font-semibold text-base">
          {scope === 'session' ? texts.sessionContext : texts.globalContext}
        </h2>
        <Badge variant="outline">{describeModel(view, texts, nameProvider)}</Badge>
        <Badge variant={isReported ? 'success' : 'secondary'}>
          ● {isReported ? texts.cacheReported : texts.cacheNotReported}
        </Badge>
        <div className="ml-auto flex flex-wrap items-center gap-item-gap">
          {scope === 'session' && sessions.length > 0 && (
            <Select value={selectedSession ?? undefined} onValueChange={onSelectSession}>
              <SelectTrigger size="sm" className="max-w-compact text-xs" aria-label={texts.chooseSession} />
              <SelectContent>
                {sessions.map(({ sessionId, label, peakInputTokens }) => (
                  <SelectItem key={sessionId} value={sessionId}>
                    {label || texts.unnamedSession} · {formatCompactCount(peakInputTokens)}
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
          )}
          <ChoiceButtons
            label={texts.scope}
            choices={[
              { key: 'global', text: texts.global },
              { key: 'session', text: texts.session, disabled: sessions.length === 0 },
            ]}
            chosen={scope}
            onChoose={(chosen) => {
              // Going to one session picks the first of the list, and only when coming from the
              // global scope. A press on the session button while a session is open therefore
              // keeps that session.
              if (chosen === 'global') onSelectSession(null);
              else if (scope === 'global') onSelectSession(sessions[0]?.sessionId ?? null);
            }}
          />
        </div>
      </div>
      <FigureGrid>
        <FigureCard
          label={texts.window}
          badge={
            <Badge size="2xs" variant={statusVariants[windowStatus]}>
              {texts.statuses[windowStatus]}
            </Badge>
          }
          value={
            <>
              {formatCompactCount(currentInput)}{' '}
              <span className="font-normal text-muted-foreground text-sm">
                / {contextWindow ? formatCompactCount(contextWindow) : texts.unknown}
              </span>
            </>
          }
          valueTitle={formatCount(currentInput)}
          hint={windowHint()}
        />
        <FigureCard
          label={texts.promptCache}
          value={cache.hitRate === null ? texts.notReported : texts.hits(formatPercent(cache.hitRate))}
          hint={texts.cacheSplit(formatCompactCount(cache.read), formatCompactCount(cache.uncached))}
        >
          <ShareBar
            label={texts.promptCache}
            share={cache.hitRate ?? 0}
            tone={hitRateTone(cache.hitRate ?? 0)}
          />
        </FigureCard>
        <FigureCard
          label={texts.coverage}
          value={formatPercent(cache.coverage)}
          hint={texts.steps(formatCount(cache.reportedRequests), formatCount(cache.runtimeRequests))}
        />
        <FigureCard
          label={texts.uncachedInput}
          value={formatCompactCount(cache.uncached)}
          hint={
            cache.written === null && !isReported
              ? texts.writeNotReported
              : texts.written(formatCompactCount(cache.written ?? 0))
          }
        />
      </FigureGrid>
    </section>
  );
}
