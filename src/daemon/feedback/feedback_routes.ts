/*
 * Lists the reports on tools and resolves single ones. The store gives the newest first and the
 * cut comes after that, so a limited list holds the latest.
 */
import { requestedCount, requiredText } from '../common/request_fields';
import type { RecordRouteTable } from '../wire/method_table';
import type { FeedbackStore } from './feedback_store';

export const feedbackRoutes: RecordRouteTable<{ feedback: FeedbackStore }> = {
  'GET /api/v1/feedback/list': (daemon, request) => daemon.feedback.list().slice(0, requestedCount(request)),

  'POST /api/v1/feedback/resolve': (daemon, request) =>
    daemon.feedback.resolve(requiredText(request, 'feedbackId'), requiredText(request, 'resolution')),
};
