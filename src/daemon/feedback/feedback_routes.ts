import type { RecordRouteTable } from '../server/method_table';
import { optionalText, requiredText } from '../server/request_fields';

const USUAL_COUNT = 50;

export const feedbackRoutes: RecordRouteTable = {
  'GET /api/v1/feedback/list': (daemon, request) =>
    daemon.feedback.list().slice(0, Number(optionalText(request, 'limit') ?? USUAL_COUNT)),

  'POST /api/v1/feedback/resolve': (daemon, request) =>
    daemon.feedback.resolve(requiredText(request, 'feedbackId'), requiredText(request, 'resolution')),
};
