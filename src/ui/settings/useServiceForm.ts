import { useState } from "react";

interface ServiceForm<Service extends string, Form extends object> {
  service: Service;
  /** What is known of the service, with what was typed laid over it. */
  form: Form;
  /** What was typed and differs from it. */
  edits: Partial<Form>;
  isDirty: boolean;
  edit: (patch: Partial<Form>) => void;
  choose: (service: Service, patch?: Partial<Form>) => void;
  discard: () => void;
  /** Takes out what was sent. What was typed meanwhile stays. */
  settle: () => void;
}

/** The form of one of several outside services. What is typed for one of them is never sent to another. */
export function useServiceForm<Service extends string, Form extends object>(
  inUse: Service,
  knownOf: (service: Service) => Form,
): ServiceForm<Service, Form> {
  const [chosen, setChosen] = useState<Service>();
  const [typed, setTyped] = useState<Partial<Form>>({});
  const service = chosen ?? inUse;
  const known = knownOf(service);
  const without = (fields: Partial<Form>, other: Partial<Form>) =>
    Object.fromEntries(
      Object.entries(fields).filter(([field, value]) => value !== other[field as keyof Form]),
    ) as Partial<Form>;
  const edits = without(typed, known);

  return {
    service,
    form: { ...known, ...typed },
    edits,
    isDirty: service !== inUse || Object.keys(edits).length > 0,
    edit: (patch) => setTyped((before) => ({ ...before, ...patch })),
    choose: (next, patch) => {
      setTyped((before) => ({ ...(next === service ? before : {}), ...patch }) as Partial<Form>);
      setChosen(next);
    },
    discard: () => {
      setChosen(undefined);
      setTyped({});
    },
    settle: () => {
      setChosen((current) => (current === service ? undefined : current));
      setTyped((before) => without(before, typed));
    },
  };
}
