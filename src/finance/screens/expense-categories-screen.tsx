/*
 * Edits the expense categories as one list held in a form, and stores that list as a whole. The
 * outer component waits for the stored categories because the form takes its start values from
 * them. Adding, changing and removing each put a new array into the form; a small dialog edits a
 * single category and hands it back to the list, which knows the place it belongs to.
 */
import Delete from '@mui/icons-material/DeleteOutlined';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import TextField from '@mui/material/TextField';
import { Screen, useClose, useNavigator } from 'kovani_mobile_ui';
import { trimOrNull } from '../../core/texts.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import type { ExpenseCategory } from '../expense-categories.ts';

const title = 'Kategori pengeluaran';

/** What the store spends money on. Nothing is stored before "Simpan". */
export function ExpenseCategoriesScreen() {
  const stored = useRead(call.finance.loadExpenseCategories);
  return stored ? <CategoryList stored={stored} /> : <Screen title={title} />;
}

/**
 * Mounted once the categories are loaded, so `stored` can seed the form directly.
 */
function CategoryList({ stored }: { stored: ExpenseCategory[] }) {
  const close = useClose();
  const { showDialog } = useNavigator();
  const form = useForm(
    { categories: stored },
    async ({ categories }) => {
      // Sends the complete list, in its present order, not the single changes. Closing comes after
      // the await: if the call fails, the screen stays open with the edits still in the form.
      await call.finance.saveExpenseCategories(categories);
      close();
    },
    { savedText: 'Kategori disimpan' },
  );
  const { busy, values } = form;
  useUnsavedCheck(form);

  // Rows are keyed by place, so after a removal the next category moves into the same row. The
  // delete button has the list's length as its key and is therefore mounted anew, instead of the
  // pressed button living on over another category.
  const { categories } = values;
  // toSpliced returns a copy and leaves the form's present array untouched. change(2, 1) removes
  // the third category, change(2, 1, typed) replaces it, and change(2, 0, typed) inserts one
  // before it.
  const change = (place: number, removed: number, ...added: ExpenseCategory[]) =>
    form.change({ categories: categories.toSpliced(place, removed, ...added) });
  // A place just behind the end means a new category. With three categories, the add button calls
  // edit(3): nothing is known there, so the dialog starts empty, zero entries are removed and the
  // typed one becomes the fourth.
  const edit = async (place: number) => {
    const known = categories[place];
    const typed = await showDialog<ExpenseCategory>(<CategoryDialog known={known} />);
    // Without a result the list stays as it was. Emptying the name of a known category therefore
    // doesn't remove it; that takes the delete button.
    if (typed) change(place, known ? 1 : 0, typed);
  };
  return (
    <ListScreen
      title={title}
      add={{ label: 'Kategori', onClick: () => edit(categories.length) }}
      actions={
        <Button disabled={busy} onClick={() => form.submit()}>
          Simpan
        </Button>
      }
    >
      <RowList>
        {categories.map(({ name, description }, place) => (
          <ListItem
            // biome-ignore lint/suspicious/noArrayIndexKey: until it is saved, a category is its place
            key={place}
            component="div"
            divider
            disablePadding
            secondaryAction={
              <IconButton
                key={categories.length}
                edge="end"
                aria-label={`Hapus ${name}`}
                onClick={() => change(place, 1)}
              >
                <Delete />
              </IconButton>
            }
          >
            <ListItemButton onClick={() => edit(place)}>
              <ListItemText primary={name} secondary={description} />
            </ListItemButton>
          </ListItem>
        ))}
      </RowList>
    </ListScreen>
  );
}

/** Closes with what was typed; a category without a name is none. */
function CategoryDialog({ known }: { known: ExpenseCategory | undefined }) {
  const close = useClose<ExpenseCategory>();
  // Checks the name after trimming, so one made of spaces closes the dialog without a result,
  // while " Listrik " comes back as "Listrik".
  const form = useForm({ name: known?.name ?? '', description: known?.description ?? '' }, (typed) => {
    const name = typed.name.trim();
    close(name === '' ? undefined : { name, description: trimOrNull(typed.description) });
  });
  return (
    <FormDialog form={form} title={known ? 'Ubah kategori' : 'Kategori baru'} submitLabel="OK">
      <TextField
        autoFocus
        label="Nama"
        {...form.field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'words', maxLength: 50 } }}
      />
      <TextField
        label="Keterangan (opsional)"
        {...form.field('description')}
        slotProps={{ htmlInput: { maxLength: 120 } }}
      />
    </FormDialog>
  );
}
