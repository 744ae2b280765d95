/*
 * Shows an address as plain text with a test button beside it and the outcome of the test below.
 * It keeps no state: a click goes out through onTestPing, and the result comes back in the ping
 * props, which are handed on to PingResult.
 */
import { Button } from '../design/button';
import { PingResult, type PingState } from './ping_result';
import { useProvidersTexts } from './providers_texts';

interface FixedEndpointProps extends PingState {
  address: string;
  onTestPing?: () => void;
}

/** The address that the driver doesn't let anyone change, and whether it answers. */
export function FixedEndpoint({ address, onTestPing, ...ping }: FixedEndpointProps) {
  const texts = useProvidersTexts();
  // Disables the button during a test, so that a second click can't start another.
  const isTesting = ping.pingStatus === 'testing';
  return (
    <div className="flex flex-col gap-control-tight">
      <div data-testid="detail-fixed-endpoint-row" className="flex items-center justify-between gap-item-gap">
        <span className="min-w-none select-text truncate font-mono text-muted-foreground text-xs">
          {address}
        </span>
        <Button
          variant="outline"
          size="sm"
          testid="btn-test-fixed-endpoint"
          disabled={isTesting}
          onClick={onTestPing}
        >
          {isTesting ? texts.testing : texts.test}
        </Button>
      </div>
      <PingResult {...ping} testingText={texts.verifying} describeSuccess={texts.verified} />
    </div>
  );
}
