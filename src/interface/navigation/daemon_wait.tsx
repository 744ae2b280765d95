import { useStore } from '@nanostores/react';
import { Unplug } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { LoadingLine } from '../design/loading_line';
import { daemonStatus } from '../stores/daemon_status_store';
import { createScreenTexts } from '../texts/screen_texts';

const { useTexts } = createScreenTexts({
  'zh-CN': { heading: '守护进程未连接', hint: '连接后会显示这里的内容。', show: '查看守护进程' },
  'en-US': {
    heading: 'The daemon isn’t connected',
    hint: 'What belongs here shows as soon as it is.',
    show: 'Show the daemon',
  },
});

/** Whether nobody is there who could answer, nor on the way. */
export function useDaemonAbsence(): boolean {
  const state = useStore(daemonStatus)?.state;
  return state === 'error' || state === 'disconnected';
}

/** Stands where nobody can know yet what there is. */
export function DaemonAbsence({ testid }: { testid: string }) {
  const texts = useTexts();
  return (
    <EmptyState testid={testid} icon={Unplug} heading={texts.heading} hint={texts.hint}>
      <Button
        variant="outline"
        size="sm"
        onClick={() => {
          window.location.hash = '#daemon';
        }}
      >
        {texts.show}
      </Button>
    </EmptyState>
  );
}

/** Stands in for what the daemon is being asked; without one it doesn't seem to wait for an answer. */
export const DaemonWait = ({ children }: { children: ReactNode }) =>
  useDaemonAbsence() ? <DaemonAbsence testid="daemon-absence" /> : <LoadingLine>{children}</LoadingLine>;
