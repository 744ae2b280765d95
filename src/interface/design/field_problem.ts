import { createContext, useContext } from 'react';
import type { BilingualText } from '../texts/bilingual_text';

/** Whether the field around a control says that something is wrong with it. */
export const FieldProblem = createContext(false);

/** For the control's `aria-invalid`. */
export const useFieldProblem = (): true | undefined => useContext(FieldProblem) || undefined;

type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export const isControl = (target: EventTarget): target is Control =>
  target instanceof HTMLElement && 'validity' in target;

/** Why the browser refuses what stands in a control. It would say so itself, but only in its own language. */
export function describeRefusal(control: Control): BilingualText {
  const { validity } = control;
  const { min, max } = control instanceof HTMLInputElement ? control : { min: '', max: '' };
  if (validity.valueMissing) return { zh: '请填写此项。', en: 'Please fill this in.' };
  if (validity.rangeUnderflow) return { zh: `不能小于 ${min}。`, en: `Enter ${min} or more.` };
  if (validity.rangeOverflow) return { zh: `不能大于 ${max}。`, en: `Enter ${max} or less.` };
  return { zh: '此项不完整，或无法识别。', en: 'This is incomplete or can’t be read.' };
}
