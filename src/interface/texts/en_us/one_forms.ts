import type { MessageKey } from '../message_keys';

/** The texts of the catalog that read otherwise when their `count` is 1. */
export const oneForms: Readonly<Partial<Record<string, string>>> = {
  'settings.space.browserRelay.attachedCountSuffix': 'attached tab',
  'settings.space.candidatePoolUndeclaredImageHint':
    '1 model looks like an image model but isn’t declared as such: {names}',
  'chat.channelTurnReadCount': '1 message',
  'chat.channelTurnConfigCount': '1 connector',
  'chat.queueAttachmentCount': '1 attachment',
  'chat.resourceGalleryTitle': '1 image',
  'chat.toolGroupShellRunning': 'Running 1 command',
  'chat.toolGroupShellDone': 'Ran 1 command',
  'chat.toolGroupShellFailed': '1 command failed',
  'chat.toolGroupShellCanceled': 'Canceled 1 command',
  'chat.toolGroupWebSearchRunning': 'Searching 1 web page',
  'chat.toolGroupWebSearchDone': 'Searched 1 web page',
  'chat.toolGroupWebSearchFailed': '1 web search failed',
  'chat.toolGroupWebSearchCanceled': 'Canceled 1 web search',
  'chat.toolGroupSearchFilesRunning': 'Searching 1 file pattern',
  'chat.toolGroupSearchFilesDone': 'Searched 1 file pattern',
  'chat.toolGroupSearchFilesFailed': '1 file search failed',
  'chat.toolGroupSearchFilesCanceled': 'Canceled 1 file search',
  'chat.toolGroupFileOpsRunning': 'Processing 1 file',
  'chat.toolGroupFileOpsDone': 'Processed 1 file',
  'chat.toolGroupFileOpsFailed': '1 file operation failed',
  'chat.toolGroupFileOpsCanceled': 'Canceled 1 file operation',
  'chat.toolGroupGenericRunning': 'Running 1 tool',
  'chat.toolGroupGenericDone': 'Called 1 tool',
  'chat.toolGroupGenericFailed': '1 tool call failed',
  'chat.toolGroupGenericCanceled': 'Canceled 1 tool call',
} satisfies Partial<Record<MessageKey, string>>;
