import { type JsonRecord, recordOf } from '../../shared/api/json_record';

/** Services tell the sizes of their models under names of their own; a server that runs one tells what it has given it. */
const CONTEXT_MEMBERS = [
  'maxContextTokens',
  'loaded_context_length',
  'n_ctx',
  'context_length',
  'context_window',
  'max_context_length',
  'max_model_len',
  'max_input_tokens',
  'inputTokenLimit',
];
const OUTPUT_MEMBERS = [
  'maxOutputTokens',
  'max_completion_tokens',
  'max_output_tokens',
  'max_tokens',
  'outputTokenLimit',
];

/** Some have a record of them within the model's. */
const readCount =
  (members: readonly string[]) =>
  (model: JsonRecord): number | undefined =>
    [recordOf(model.meta), model, recordOf(model.top_provider)]
      .flatMap((record) => members.map((member) => record[member]))
      .find((value): value is number => typeof value === 'number' && value > 0);

export const readContextTokens = readCount(CONTEXT_MEMBERS);
export const readOutputTokens = readCount(OUTPUT_MEMBERS);
