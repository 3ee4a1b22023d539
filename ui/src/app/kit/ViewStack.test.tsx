import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type FormEvent, useState } from 'react';
import { afterEach, expect, test } from 'vitest';
import { TkField } from './tool/Field.tsx';
import { ViewStack } from './ViewStack.tsx';

afterEach(cleanup);

/** A list whose entries are edited in a form of their own. */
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

test('the keyboard goes into the form that opens, and back to what opened it', () => {
  render(<Entries />);
  press('Payroll');
  expect(document.activeElement).toBe(screen.getByLabelText('Name'));
  press('Cancel');
  expect(document.activeElement?.textContent).toBe('Payroll');

  press('Mail');
  press('Delete');
  expect(document.activeElement).toBe(screen.getByRole('list'));
});

test('a refused form has the cursor back in the first field that is wrong, which says why', () => {
  render(<Entries />);
  press('Mail');
  press('Save');
  const address = screen.getByLabelText('Address');
  expect(document.activeElement).toBe(address);
  const note = document.getElementById(address.getAttribute('aria-describedby') ?? '');
  expect(note?.textContent).toBe('An address is needed.');
  expect(screen.getByLabelText('Note').getAttribute('aria-invalid')).toBe('true');
});
