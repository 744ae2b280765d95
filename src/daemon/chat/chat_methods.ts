import type { StreamTable } from '../server/method_table';
import { Refusal } from '../server/refusal';
import { optionalText, requiredText } from '../server/request_fields';

export const chatStreams: StreamTable = {
  StreamChat(daemon, request, open) {
    const session = daemon.sessions.require(
      requiredText(request, 'sessionId'),
      optionalText(request, 'projectId'),
    );
    const prompt = typeof request.userPrompt === 'string' ? request.userPrompt : '';
    if (prompt.trim() === '') throw new Refusal('invalid_argument', 'The message is empty.');
    daemon.chats.start(
      {
        requestId: requiredText(request, 'requestId'),
        session,
        prompt,
        model: {
          provider: optionalText(request, 'providerInstanceId') ?? 'stand-in',
          modelId: optionalText(request, 'modelId') ?? 'script-1',
        },
      },
      open,
    );
  },
};
