import { createContext, use } from 'react';

/** Told by the fields of a form when its user has chosen something; what is typed the form hears by itself. */
export const FormEdits = createContext<() => void>(() => {});

/** Calls the listener of a field, and tells the form around it. */
export function useFormEdit<Value>(listener: ((value: Value) => void) | undefined): (value: Value) => void {
  const noteEdit = use(FormEdits);
  return (value) => {
    noteEdit();
    listener?.(value);
  };
}
