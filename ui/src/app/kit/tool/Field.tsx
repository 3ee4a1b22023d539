import { type ComponentProps, type FormEvent, type ReactNode, useId, useRef } from 'react';
import { useCursorWhenWrong, useFocusAfterWork } from '../cursor.ts';
import { classNames } from '../tones.ts';

interface FieldParts {
  label: string;
  /** Marks the label. What is missing is said by `error`, once somebody tried without it. */
  required?: boolean;
  /** At the label's end, such as how much has been written. */
  count?: ReactNode;
  hint?: ReactNode;
  /** Takes the hint's place; `true` marks a field whose fault is said elsewhere. */
  error?: ReactNode;
  /** Stands inside the field, at its end: a `TkIconButton`. */
  trailing?: ReactNode;
}

type TkFieldProps = FieldParts &
  (({ multiline?: false } & ComponentProps<'input'>) | ({ multiline: true } & ComponentProps<'textarea'>));

/** A labelled field of a form. One that turns out wrong gets the cursor back. */
export function TkField(props: TkFieldProps) {
  const ownId = useId();
  const { label, required = false, count, hint, error, trailing, multiline, className, id = ownId, ...control } = props;
  const field = useRef<HTMLDivElement>(null);
  const isWrong = Boolean(error);
  useCursorWhenWrong(field, isWrong);

  const note = isWrong && error !== true ? error : hint;
  const noteId = `${id}-note`;
  const Control = (multiline ? 'textarea' : 'input') as 'input';
  return (
    <div ref={field} className={classNames('tk-field', isWrong && 'tk-field--wrong', className)}>
      <div className="tk-field__head">
        <label htmlFor={id}>
          {label}
          {required && <span aria-hidden="true"> *</span>}
        </label>
        {count && <span className="tk-field__count">{count}</span>}
      </div>
      <div className="tk-field__box">
        <Control
          id={id}
          aria-required={required || undefined}
          aria-invalid={isWrong || undefined}
          aria-describedby={note ? noteId : undefined}
          {...(control as ComponentProps<'input'>)}
        />
        {trailing && <span className="tk-field__trailing">{trailing}</span>}
      </div>
      {note && (
        <p id={noteId} className="tk-field__note" role={note === error ? 'alert' : undefined}>
          {note}
        </p>
      )}
    </div>
  );
}

interface TkFormProps extends Omit<ComponentProps<'form'>, 'onSubmit'> {
  /** At work on what was sent: it sends nothing else meanwhile. */
  busy?: boolean;
  onSubmit: () => void;
}

/** A column of fields. A button outside of it, such as in a tool's footer, sends it by the form's `id`. */
export function TkForm({ busy = false, onSubmit, className, ...form }: TkFormProps) {
  useFocusAfterWork(busy);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!busy) onSubmit();
  };
  return <form noValidate {...form} className={classNames('tk-form', className)} onSubmit={submit} />;
}
