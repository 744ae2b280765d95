import { optionalText, requiredText } from '../common/request_fields';
import type { RecordRouteTable } from '../wire/method_table';
import type { FeedbackStore } from './feedback_store';

const USUAL_COUNT = 50;

export const feedbackRoutes: RecordRouteTable<{ feedback: FeedbackStore }> = {
  'GET /api/v1/feedback/list': (daemon, request) =>
    daemon.feedback.list().slice(0, Number(optionalText(request, 'limit') ?? USUAL_COUNT)),

  'POST /api/v1/feedback/resolve': (daemon, request) =>
    daemon.feedback.resolve(requiredText(request, 'feedbackId'), requiredText(request, 'resolution')),
};
