import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type FormEvent, useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { TkField } from './tool/Field.tsx';
import { ViewStack } from './ViewStack.tsx';

afterEach(cleanup);

/** A list, and a form that edits one of its entries. */
function Entries() {
  const [entries, setEntries] = useState(['Mail', 'Payroll']);
  const [edited, setEdited] = useState('');
  const [refused, setRefused] = useState(false);
  const close = () => setEdited('');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    setRefused(true);
  };
  const form = (
    <form onSubmit={submit}>
      <button type="button" onClick={close}>
        Cancel
      </button>
      <TkField label="Name" defaultValue={edited} />
      <TkField label="Address" error={refused && 'An address is needed.'} />
      <TkField label="Note" multiline error={refused} />
      <button
        type="button"
        onClick={() => {
          setEntries(entries.filter((entry) => entry !== edited));
          close();
        }}
      >
        Delete
      </button>
      <button type="submit">Save</button>
    </form>
  );
  return (
    <ViewStack top={edited !== '' && form}>
      <ul aria-label="Entries">
        {entries.map((entry) => (
          <li key={entry}>
            <button type="button" onClick={() => setEdited(entry)}>
              {entry}
            </button>
          </li>
        ))}
      </ul>
    </ViewStack>
  );
}

function press(name: string) {
  const button = screen.getByRole('button', { name });
  button.focus();
  fireEvent.click(button);
}

test('the focus moves into a form when it opens, and back to the button that opened it', () => {
  render(<Entries />);
  press('Payroll');
  expect(document.activeElement).toBe(screen.getByLabelText('Name'));
  press('Cancel');
  expect(document.activeElement?.textContent).toBe('Payroll');

  press('Mail');
  press('Delete');
  expect(document.activeElement).toBe(screen.getByRole('list'));
});

test('when a form is refused, the cursor moves to the first invalid field, which is described by its error', () => {
  render(<Entries />);
  press('Mail');
  press('Save');
  const address = screen.getByLabelText('Address');
  expect(document.activeElement).toBe(address);
  const note = document.getElementById(address.getAttribute('aria-describedby') ?? '');
  expect(note?.textContent).toBe('An address is needed.');
  expect(screen.getByLabelText('Note').getAttribute('aria-invalid')).toBe('true');
});
