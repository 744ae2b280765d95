/** Everything that host and interface share about conversations; outside this folder, import from here. */
export * from './approval_records';
export * from './assistant_records';
export * from './chat_content';
export * from './chat_requests';
export * from './chat_stream_envelope';
export * from './event_envelope';
export * from './event_kind';
export * from './event_types';
export * from './file_change';
export * from './queue_records';
export * from './session_records';
export * from './stream_event';
